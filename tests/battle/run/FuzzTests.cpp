#include <doctest/doctest.h>

#include <sstream>

#include "engine/net/ReliableTransport.h"
#include "simulation/SimBattle.h"
#include "tests/Mutate.h"

// Returns a remote call in the format that clients use, with random content. Some are cut off.
static Net::Bytes MakeRandomCall(std::mt19937& random) {
    static constexpr std::size_t sizes[] = {0, 4, 8, 10, 12, 16, 24};
    static constexpr std::uint8_t edgeValues[] = {0, 1, 2, 3, 127, 128, 255};
    Net::Bytes arguments(random() % 8 == 0 ? random() % 200 : sizes[random() % std::size(sizes)]);
    for (std::byte& byte : arguments)
        if (random() % 3 == 0) byte = std::byte(edgeValues[random() % std::size(edgeValues)]);
    // Reports of attacks and hits start with the ID of a fighter, which is a small number.
    if (!arguments.empty()) arguments[0] = std::byte(random() % 40);
    Net::Bytes call{std::byte{0}};
    Net::PutVarint(call, random() % 40);
    Net::PutVarint(call, random() % 12);
    Net::PutLengthPrefixedBytes(call, arguments);
    if (random() % 50 == 0) call.resize(random() % call.size());
    return call;
}

TEST_CASE("random messages from a manipulated client do not disturb the other player") {
    std::mt19937 random(1);
    int joinCount = 0;
    for (int round = GetFuzzRoundCount(3); round > 0; --round) {
        SimBattle battle({.delay = 0.02}, round);
        SimPeer& honestClient = battle.Join(1);
        std::unique_ptr<Net::ReliableTransport> fuzzingClient;
        for (int frame = 0; frame < 60 * 60; ++frame) {
            const double now = battle.network->now;
            if (!fuzzingClient)
                fuzzingClient = std::make_unique<Net::ReliableTransport>(
                    battle.network->OpenSocket(static_cast<std::uint16_t>(1000 + frame)),
                    battle.address, Net::ConnectionTicket{2, Net::DeriveKey("second"), {}}, now);
            bool isLost = false;
            for (const Net::TransportEvent& event : fuzzingClient->Receive(now)) {
                joinCount += event.kind == Net::TransportEvent::Kind::Connected;
                isLost = isLost || event.kind == Net::TransportEvent::Kind::Disconnected;
            }
            if (frame % 3 == 0) fuzzingClient->Send(0, MakeRandomCall(random));
            fuzzingClient->Transmit(now);
            if (isLost) fuzzingClient.reset();
            battle.Run(Clock::frameDuration);
        }
        CHECK(honestClient.Me());
        CHECK(battle.DescribeStateDifference() == "");
        std::istringstream failures(battle.server.errorLog);
        for (std::string line; std::getline(failures, line);)
            CHECK_MESSAGE((line.find("received invalid network data") != line.npos ||
                           // The server's error message when a player chooses a treasure that was
                           // not offered.
                           line.find("服务端不包含") != line.npos),
                          line);
    }
    CHECK(joinCount > 0);
}
