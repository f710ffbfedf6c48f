#include <doctest/doctest.h>

#include "engine/net/ReliableTransport.h"
#include "engine/simnet/SimNetwork.h"
#include "tests/Mutate.h"

using namespace Net;

static constexpr double frame = 1.0 / 60;

static void Change(Bytes& datagram, std::mt19937& random) {
    for (auto changes = random() % 4; changes > 0 && !datagram.empty(); --changes)
        datagram[random() % datagram.size()] = std::byte(random());
    if (random() % 8 == 0) datagram.resize(random() % (datagram.size() + 20));
}

// Tests the link alone: the transport around it would reject all changed datagrams, because their
// authentication codes are wrong.
TEST_CASE("random datagrams do not crash a link") {
    std::mt19937 random(1);
    int broken = 0;
    for (int round = Rounds(300); round > 0; --round) {
        ReliableLink links[] = {{{}, 0}, {{}, 0}};
        bool isSound = true;
        for (double now = frame; isSound && now < 5; now += frame)
            for (int i = 0; i < 2; ++i) {
                links[i].Send(Bytes(random() % 3'000));
                for (Bytes body; links[i].Write(now, body); body.clear()) {
                    std::vector<Bytes> messages;
                    if (random() % 20 == 0) Change(body, random);
                    isSound = isSound && links[1 - i].Read(now, body, messages);
                }
            }
        broken += !isSound;
    }
    CHECK(broken > 0);
}

TEST_CASE("random datagrams crash neither the server nor the client") {
    std::mt19937 random(1);
    int connected = 0;
    for (int round = Rounds(100); round > 0; --round) {
        // Declared before the transports: they still send datagrams when they are destroyed.
        std::vector<Bytes> heard;
        SimNetwork network{{.delay = 0.01}};
        const Authentication guests{.secretOf = [](std::uint64_t user) { return Key{user, 7}; }};
        ReliableTransport server(network.Open(1), guests, 0);
        ReliableTransport client(network.Open(2), SimNetwork::At(1), {1, {1, 7}, {}}, 0);
        network.onSend = [&](ByteView datagram) {
            if (heard.size() < 300) heard.emplace_back(datagram.begin(), datagram.end());
        };
        const auto liar = network.Open(3);
        for (; network.now < 2; network.now += frame) {
            for (int i = 0; i < 5 && !heard.empty(); ++i) {
                Bytes datagram = heard[random() % heard.size()];
                Change(datagram, random);
                liar->Send(SimNetwork::At(1 + random() % 2), datagram);
            }
            for (const TransportEvent& news : server.Receive(network.now))
                connected += news.kind == TransportEvent::Kind::Connected;
            client.Receive(network.now);
            client.Send(0, Bytes(10));
            client.Transmit(network.now);
            server.Transmit(network.now);
        }
    }
    CHECK(connected > 0);
}
