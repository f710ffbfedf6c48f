#include <doctest/doctest.h>

#include <random>

#include "engine/core/App.h"
#include "engine/net/NetSession.h"
#include "engine/net/NetVariable.h"
#include "engine/net/RemoteCall.h"
#include "engine/records/Record.h"

// Forged messages must be executed or refused, but never crash the program. A SANITIZE build finds
// the most faults.

namespace {

struct Step {
    std::int32_t x = 0;
    std::uint64_t towards = 0;
    std::vector<std::string> words;
    RECORD(Step, x, towards, words)
};

class Walker : public NetComponent {
public:
    using NetComponent::NetComponent;
    void Update() override {
        if (net.IsOwnedLocally() && session.IsClient())
            Walk({static_cast<std::int32_t>(app.loop.clock.frame), net.Id(), {"left", "right"}});
    }

    NetVariable<std::int32_t> x{*this};
    ClientRpc<std::string, Step> Cheer{*this};
    ServerRpc<Step> Walk{*this, &Walker::Take};

private:
    void Take(Step step) {
        x.Set(step.x);
        if (step.x % 10 == 0) Cheer("well done", step);
    }
};

// A transport without a network: the test delivers the messages itself and can change them.
class Courier final : public Net::Transport {
public:
    std::span<const Net::TransportEvent> Receive(double) override {
        read = std::exchange(arrived, {});
        return read;
    }
    void Transmit(double) override {}
    void Send(Net::LinkId link, Net::ByteView message) override {
        sent.push_back({.kind = Net::TransportEvent::Kind::Message,
                        .link = link,
                        .message = {message.begin(), message.end()}});
    }
    void Disconnect(Net::LinkId link, Net::CloseMode, std::string_view) override { dropped = link; }
    void Close(Net::CloseMode, std::string_view) override { isClosed = true; }
    bool IsClosed() const override { return isClosed; }
    double RoundTrip(Net::LinkId) const override { return 0; }
    double LastReceivedAt(Net::LinkId) const override { return 0; }

    std::vector<Net::TransportEvent> arrived, sent, read;
    Net::LinkId dropped = 0;
    bool isClosed = false;
};

struct Peer {
    Peer() {
        app.log.write = [this](std::string_view line) { failures += line; };
        net.Register("Walker", [](Object& object) { object.Add<Walker>(); });
    }
    App app;
    std::string failures;
    NetSession& net = app.root.AddChild("battle").Add<NetSession>();
};

void Forge(Net::Bytes& message, std::mt19937& random) {
    for (auto changes = random() % 4; changes > 0 && !message.empty(); --changes)
        message[random() % message.size()] = std::byte(random());
    if (random() % 8 == 0) message.resize(random() % (message.size() + 1));
}

// Lets a server and one client play for five seconds, and records all messages between them.
struct Recording {
    Recording() {
        server.net.StartAs(NetRole::Server, toServer);
        client.net.StartAs(NetRole::Client, toClient);
        server.net.connected.Listen(server.app, [this](ClientId id) {
            if (id == 1) server.net.Spawn(server.net.Create("Walker"), 1);
        });
        toServer->arrived.push_back({.kind = Net::TransportEvent::Kind::Connected, .link = 1});
        for (int frame = 0; frame < 300; ++frame) {
            server.app.Frame();
            client.app.Frame();
            Carry(*toServer, fromServer, *toClient, 0);
            Carry(*toClient, fromClient, *toServer, 1);
        }
        server.app.Frame();
    }

    void Carry(Courier& from, std::vector<Net::Bytes>& said, Courier& to, Net::LinkId link) {
        for (Net::TransportEvent& news : std::exchange(from.sent, {})) {
            said.push_back(news.message);
            news.link = link;
            to.arrived.push_back(std::move(news));
        }
    }

    // Connects another client, whose messages the test writes.
    void Intrude() {
        toServer->arrived.push_back(
            {.kind = Net::TransportEvent::Kind::Connected, .link = ++intruder});
    }
    void Say(Net::Bytes message) {
        toServer->arrived.push_back({.kind = Net::TransportEvent::Kind::Message,
                                     .link = intruder,
                                     .message = std::move(message)});
    }
    bool IsThrownOut() const { return toServer->dropped == intruder; }

    std::shared_ptr<Courier> toServer = std::make_shared<Courier>();
    std::shared_ptr<Courier> toClient = std::make_shared<Courier>();
    Peer server, client;
    std::vector<Net::Bytes> fromServer, fromClient;
    Net::LinkId intruder = 1;
};

}  // namespace

TEST_CASE("forged messages do not affect other clients, and a flood ends the connection") {
    Recording battle;
    const Walker& victim = *battle.server.net.Find<Walker>(1);
    const int x = victim.x.Get();
    CHECK(x > 200);

    std::mt19937 random(1);
    battle.Intrude();
    for (int i = 0; i < 50'000; ++i) {
        if (battle.IsThrownOut()) battle.Intrude();
        Net::Bytes message = battle.fromClient[random() % battle.fromClient.size()];
        if (i % 2 == 0) Forge(message, random);
        battle.Say(message);
        if (i % 4 == 0) battle.server.app.Frame();
        battle.toServer->sent.clear();
    }
    CHECK(victim.x.Get() == x);
    CHECK(battle.intruder > 100);
    CHECK(battle.server.failures != "");

    battle.server.failures.clear();
    Net::Bytes flood;
    while (flood.size() < 200'000) Net::Put(flood, battle.fromClient.back());
    battle.Intrude();
    battle.Say(flood);
    for (int i = 0; i < 5; ++i) battle.server.app.Frame();
    CHECK(battle.IsThrownOut());
    CHECK(battle.server.failures.size() < 10'000);
}

TEST_CASE("forged messages from a server do not crash the client") {
    const Recording battle;
    std::mt19937 random(1);
    Peer client;
    int lost = 0, sound = 0;
    client.net.disconnected.Listen(client.app, [&](ClientId, auto&) { ++lost; });
    for (int round = 0; round < 3000; ++round) {
        auto courier = std::make_shared<Courier>();
        client.net.StartAs(NetRole::Client, courier);
        for (std::size_t i = 0; i < 20; ++i) {
            Net::TransportEvent news{.kind = Net::TransportEvent::Kind::Message,
                                     .message = battle.fromServer[i]};
            if (random() % 10 == 0) Forge(news.message, random);
            courier->arrived.push_back(news);
            client.app.Frame();
        }
        sound += !courier->isClosed;
    }
    CHECK(lost > 100);
    CHECK(sound > 100);
}
