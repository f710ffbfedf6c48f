#include <doctest/doctest.h>

#include <random>

#include "engine/core/App.h"
#include "engine/net/NetSession.h"
#include "engine/net/NetVariable.h"
#include "engine/net/RemoteCall.h"
#include "engine/records/Record.h"

// Forged messages must be executed or refused, but never crash the program.

namespace {

struct WalkStep {
    std::int32_t x = 0;
    std::uint64_t towards = 0;
    std::vector<std::string> words;
    RECORD(WalkStep, x, towards, words)
};

class Walker : public NetComponent {
public:
    using NetComponent::NetComponent;
    void Update() override {
        if (net.IsOwnedLocally() && session.IsClient())
            SendStepToServer(
                {static_cast<std::int32_t>(app.loop.clock.frame), net.Id(), {"left", "right"}});
    }

    NetVariable<std::int32_t> x{*this};
    ClientRpc<std::string, WalkStep> SendCheerToClients{*this};
    ServerRpc<WalkStep> SendStepToServer{*this, &Walker::ApplyStep};

private:
    void ApplyStep(WalkStep step) {
        x.Set(step.x);
        if (step.x % 10 == 0) SendCheerToClients("well done", step);
    }
};

// A transport without a network: the test delivers the messages itself and can change them.
class ManualTransport final : public Net::Transport {
public:
    std::span<const Net::TransportEvent> Receive(double) override {
        returnedEvents = std::exchange(pendingEvents, {});
        return returnedEvents;
    }
    void Transmit(double) override {}
    void Send(Net::LinkId link, Net::ByteView message) override {
        sentMessages.push_back({.kind = Net::TransportEvent::Kind::Message,
                                .link = link,
                                .message = {message.begin(), message.end()}});
    }
    void Disconnect(Net::LinkId link, Net::CloseMode, std::string_view) override {
        disconnectedLink = link;
    }
    void Close(Net::CloseMode, std::string_view) override { isClosed = true; }
    bool IsClosed() const override { return isClosed; }
    double GetRoundTripTime(Net::LinkId) const override { return 0; }
    double GetLastReceivedTime(Net::LinkId) const override { return 0; }

    std::vector<Net::TransportEvent> pendingEvents, sentMessages, returnedEvents;
    Net::LinkId disconnectedLink = 0;
    bool isClosed = false;
};

struct TestPeer {
    TestPeer() {
        app.log.writeLine = [this](std::string_view line) { logText += line; };
        net.RegisterPrefab("Walker", [](Object& object) { object.Add<Walker>(); });
    }
    App app;
    std::string logText;
    NetSession& net = app.root.AddChild("battle").Add<NetSession>();
};

void ChangeRandomly(Net::Bytes& message, std::mt19937& random) {
    for (auto changes = random() % 4; changes > 0 && !message.empty(); --changes)
        message[random() % message.size()] = std::byte(random());
    if (random() % 8 == 0) message.resize(random() % (message.size() + 1));
}

// Lets a server and one client play for five seconds, and records all messages between them.
struct RecordedBattle {
    RecordedBattle() {
        server.net.StartInRole(NetRole::Server, toServer);
        client.net.StartInRole(NetRole::Client, toClient);
        server.net.connected.Listen(server.app, [this](ClientId id) {
            if (id == 1) server.net.Spawn(server.net.Create("Walker"), 1);
        });
        toServer->pendingEvents.push_back(
            {.kind = Net::TransportEvent::Kind::Connected, .link = 1});
        for (int frame = 0; frame < 300; ++frame) {
            server.app.RunFrame();
            client.app.RunFrame();
            DeliverMessages(*toServer, messagesFromServer, *toClient, 0);
            DeliverMessages(*toClient, messagesFromClient, *toServer, 1);
        }
        server.app.RunFrame();
    }

    void DeliverMessages(ManualTransport& sender, std::vector<Net::Bytes>& recorded,
                         ManualTransport& receiver, Net::LinkId link) {
        for (Net::TransportEvent& event : std::exchange(sender.sentMessages, {})) {
            recorded.push_back(event.message);
            event.link = link;
            receiver.pendingEvents.push_back(std::move(event));
        }
    }

    // Connects another client, whose messages the test writes.
    void ConnectIntruder() {
        toServer->pendingEvents.push_back(
            {.kind = Net::TransportEvent::Kind::Connected, .link = ++intruderLink});
    }
    void SendAsIntruder(Net::Bytes message) {
        toServer->pendingEvents.push_back({.kind = Net::TransportEvent::Kind::Message,
                                           .link = intruderLink,
                                           .message = std::move(message)});
    }
    bool IsIntruderDisconnected() const { return toServer->disconnectedLink == intruderLink; }

    std::shared_ptr<ManualTransport> toServer = std::make_shared<ManualTransport>();
    std::shared_ptr<ManualTransport> toClient = std::make_shared<ManualTransport>();
    TestPeer server, client;
    std::vector<Net::Bytes> messagesFromServer, messagesFromClient;
    Net::LinkId intruderLink = 1;
};

}  // namespace

TEST_CASE(
    "forged messages do not affect other clients, and a client that floods the server is cut off") {
    RecordedBattle battle;
    const Walker& victim = *battle.server.net.Find<Walker>(1);
    const int x = victim.x.Get();
    CHECK(x > 200);

    std::mt19937 random(1);
    battle.ConnectIntruder();
    for (int i = 0; i < 50'000; ++i) {
        if (battle.IsIntruderDisconnected()) battle.ConnectIntruder();
        Net::Bytes message = battle.messagesFromClient[random() % battle.messagesFromClient.size()];
        if (i % 2 == 0) ChangeRandomly(message, random);
        battle.SendAsIntruder(message);
        if (i % 4 == 0) battle.server.app.RunFrame();
        battle.toServer->sentMessages.clear();
    }
    CHECK(victim.x.Get() == x);
    CHECK(battle.intruderLink > 100);
    CHECK(battle.server.logText != "");

    battle.server.logText.clear();
    Net::Bytes flood;
    while (flood.size() < 200'000) Net::Put(flood, battle.messagesFromClient.back());
    battle.ConnectIntruder();
    battle.SendAsIntruder(flood);
    for (int i = 0; i < 5; ++i) battle.server.app.RunFrame();
    CHECK(battle.IsIntruderDisconnected());
    CHECK(battle.server.logText.size() < 10'000);
}

TEST_CASE("forged messages from a server do not crash the client") {
    const RecordedBattle battle;
    std::mt19937 random(1);
    TestPeer client;
    int disconnectedCount = 0, connectedCount = 0;
    client.net.disconnected.Listen(client.app, [&](ClientId, auto&) { ++disconnectedCount; });
    for (int round = 0; round < 3000; ++round) {
        auto transport = std::make_shared<ManualTransport>();
        client.net.StartInRole(NetRole::Client, transport);
        for (std::size_t i = 0; i < 20; ++i) {
            Net::TransportEvent event{.kind = Net::TransportEvent::Kind::Message,
                                      .message = battle.messagesFromServer[i]};
            if (random() % 10 == 0) ChangeRandomly(event.message, random);
            transport->pendingEvents.push_back(event);
            client.app.RunFrame();
        }
        connectedCount += !transport->isClosed;
    }
    CHECK(disconnectedCount > 100);
    CHECK(connectedCount > 100);
}
