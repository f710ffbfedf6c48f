#include <doctest/doctest.h>

#include <deque>
#include <stdexcept>

#include "engine/core/App.h"
#include "engine/net/NetSession.h"
#include "engine/net/NetVariable.h"
#include "engine/net/ReliableTransport.h"
#include "engine/net/RemoteCall.h"
#include "engine/simnet/SimNetwork.h"

namespace {

constexpr std::uint16_t serverPort = 1;

class EventLogger : public NetComponent {
public:
    explicit EventLogger(Object& object) : NetComponent(object) {
        syncedNumber.changed.Listen(*this, [this](int before, int now) {
            LogEvent(std::to_string(before) + ">" + std::to_string(now));
        });
    }

    void OnSpawn() override {
        LogEvent("spawn " + std::to_string(syncedNumber.Get()));
        if (!session.IsServer()) return;
        syncedNumber.Set(1);
        CallClients("born");
        syncedNumber.Set(2);
    }

    void OnDespawn() override {
        if (session.IsServer()) {
            syncedNumber.Set(9);
            CallClients("farewell");
        }
        LogEvent("end of " + std::to_string(net.Owner()) + "'s");
    }

    void LogEvent(std::string line) {
        if (line == "fault") throw std::runtime_error("a faulty rule");
        app.Get<std::string>() += line + ", ";
    }

    NetVariable<std::int32_t> syncedNumber{*this};
    ClientRpc<std::string> CallClients{*this, &EventLogger::LogEvent};
    ServerRpc<std::string> CallServer{*this, &EventLogger::LogEvent};
};

struct SessionPeer {
    SessionPeer() {
        app.Provide<std::string>();
        app.log.enable = false;
        net.RegisterPrefab("Diary", [](Object& object) { object.Add<EventLogger>(); });
    }
    std::string LogText() const { return app.Get<std::string>(); }
    EventLogger& Find(NetId id) const { return *net.Find<EventLogger>(id); }

    // Runs a function within a frame of this peer, like the code of the game.
    void RunInFrame(std::function<void()> action) {
        app.loop.Delay(app, 0, std::move(action));
        app.RunFrame();
    }

    App app;
    NetSession& net = app.root.AddChild("battle").Add<NetSession>();
};

struct TestSession {
    explicit TestSession(int count) : clients(static_cast<std::size_t>(count)) {
        server.net.StartInRole(
            NetRole::Server, std::make_shared<Net::ReliableTransport>(
                                 network.OpenSocket(serverPort),
                                 Net::Authentication{[](std::uint64_t) { return Net::Key{}; }}, 0));
        for (SessionPeer& client : clients) Join(client);
        Run(1);
    }

    void Join(SessionPeer& client) {
        ++lastUsedPort;
        client.net.StartInRole(
            NetRole::Client,
            std::make_shared<Net::ReliableTransport>(
                network.OpenSocket(lastUsedPort), SimNetwork::MakeAddress(serverPort),
                Net::ConnectionTicket{.userId = lastUsedPort}, client.app.loop.clock.realTime));
    }

    void Run(double seconds) {
        for (const double end = network.now + seconds; network.now < end;
             network.now += Clock::frameDuration) {
            server.app.RunFrame();
            for (SessionPeer& client : clients) client.app.RunFrame();
        }
    }

    SimNetwork network{{.delay = 0.05}};
    std::uint16_t lastUsedPort = serverPort;
    SessionPeer server;
    std::deque<SessionPeer> clients;
};

NetId PlayLifecycle(SessionPeer& server, ClientId owner) {
    Object& object = server.net.Create("Diary");
    server.net.Spawn(object, owner);
    EventLogger& diary = *object.Find<EventLogger>();
    diary.CallClients("a");
    diary.syncedNumber.Set(3);
    diary.syncedNumber.Set(4);
    diary.CallClients("b");
    diary.syncedNumber.Set(4);  // the value stays the same, so nothing is sent
    diary.CallClients("c");
    diary.syncedNumber.ResendValue();
    diary.CallClients("d");
    server.net.Despawn(object);
    diary.syncedNumber.Set(5);
    diary.CallClients("not any more");
    return diary.net.Id();
}

}  // namespace

TEST_CASE("clients receive calls and value changes in the order in which the server made them") {
    TestSession session(1);
    session.server.RunInFrame([&] { PlayLifecycle(session.server, 1); });
    session.Run(1);
    CHECK(session.clients[0].LogText() ==
          "spawn 2, born, a, 2>4, b, c, 4>4, d, 4>9, farewell, end of 1's, ");

    SessionPeer host;
    host.net.StartInRole(NetRole::Host);
    host.RunInFrame([&] { PlayLifecycle(host, 0); });
    CHECK(host.LogText() ==
          "spawn 0, 0>1, born, 1>2, a, 2>3, 3>4, b, c, d, 4>9, farewell, end of 0's, 9>5, ");
}

TEST_CASE(
    "if a connection stays slower than before, the client treats the longer delay as normal within "
    "a minute") {
    TestSession session(1);
    SessionPeer &server = session.server, &client = session.clients[0];
    server.RunInFrame([&] { server.net.Spawn(server.net.Create("Diary")); });
    const auto measureExtraLatency = [&](double seconds) {
        for (int i = 0; i < int(seconds * 20); ++i) {
            server.Find(1).syncedNumber.Set(i);
            session.Run(0.05);
        }
        return client.net.GetSecondsMessageIsLate();
    };
    CHECK(measureExtraLatency(1) == 0);
    client.app.RunFrame(0.4);
    CHECK(measureExtraLatency(1) == doctest::Approx(0.4).epsilon(0.1));
    CHECK(measureExtraLatency(60) == 0);
}

TEST_CASE("a client that joins late receives the current state, but no past events") {
    TestSession session(1);
    session.server.RunInFrame([&] {
        for (int i = 0; i < 3; ++i) session.server.net.Spawn(session.server.net.Create("Diary"));
        session.server.Find(2).syncedNumber.Set(7);
        session.server.net.Despawn(session.server.Find(3).object);
    });
    SessionPeer& lateClient = session.clients.emplace_back();
    lateClient.net.connected.Listen(lateClient.app, [&](ClientId id) {
        lateClient.app.Get<std::string>() += "connected as " + std::to_string(id);
    });
    session.Join(lateClient);
    session.Run(1);
    CHECK(lateClient.LogText() == "spawn 2, spawn 7, connected as 2");
}

TEST_CASE(
    "the server and its clients stay connected after an exception, a forbidden call or another "
    "client's disconnect") {
    const struct {
        std::string caseDescription;
        std::function<void(TestSession&, EventLogger& atServer, EventLogger& atOwner,
                           EventLogger& atFriend)>
            performAction;
        // Expected logs. `owner` is the client that owns the object, `companion` the other client.
        std::string server, owner, companion;
    } cases[] = {
        {"an exception in a handler ends neither the frame nor the connection",
         [](TestSession&, EventLogger& server, EventLogger& owner, EventLogger&) {
             server.CallClients("fault");
             server.CallClients("a");
             owner.CallServer("fault");
             owner.CallServer("b");
         },
         "b, ", "a, ", "a, "},
        {"a call can be sent to a single client",
         [](TestSession&, EventLogger& server, EventLogger&, EventLogger&) {
             server.CallClients.CallOnClient(2, "psst");
         },
         "", "", "psst, "},
        {"only the owner can call the server, and only the server can set values",
         [](TestSession&, EventLogger&, EventLogger& owner, EventLogger& companion) {
             CHECK_THROWS_AS(companion.CallServer("a"), std::logic_error);
             CHECK_THROWS_AS(owner.CallClients("a"), std::logic_error);
             CHECK_THROWS_AS(owner.syncedNumber.Set(3), std::logic_error);
         },
         "", "", ""},
        {"a disconnected client receives the reason, and its objects are removed",
         [](TestSession& writers, EventLogger&, EventLogger&, EventLogger&) {
             SessionPeer& client = writers.clients[0];
             client.net.disconnected.Listen(
                 client.app, [&](ClientId id, const Net::TransportEvent& event) {
                     client.app.Get<std::string>() +=
                         std::to_string(id) + " lost: " + event.text + ", ";
                 });
             writers.server.net.Disconnect(1, "强制断开连接");
         },
         "2>9, end of 1's, ", "0 lost: 强制断开连接, end of 1's, ", "2>9, farewell, end of 1's, "},
        {"a client can reconnect while it handles a notification",
         [](TestSession& writers, EventLogger& server, EventLogger& owner, EventLogger&) {
             SessionPeer& client = writers.clients[0];
             owner.syncedNumber.changed.Listen(client.app, [&](int, int) { writers.Join(client); });
             server.syncedNumber.Set(3);
         },
         "2>3, 3>9, end of 1's, ", "2>3, end of 1's, ", "2>3, 3>9, farewell, end of 1's, "},
    };
    for (const auto& [caseDescription, performAction, server, owner, companion] : cases) {
        CAPTURE(caseDescription);
        TestSession session(2);
        session.server.RunInFrame(
            [&] { session.server.net.Spawn(session.server.net.Create("Diary"), 1); });
        session.Run(1);
        std::vector<SessionPeer*> peers{&session.server, &session.clients[0], &session.clients[1]};
        for (SessionPeer* writer : peers) writer->app.Get<std::string>().clear();
        session.server.RunInFrame([&] {
            performAction(session, peers[0]->Find(1), peers[1]->Find(1), peers[2]->Find(1));
        });
        session.Run(2);
        CHECK(peers[0]->LogText() == server);
        CHECK(peers[1]->LogText() == owner);
        CHECK(peers[2]->LogText() == companion);
    }
}

TEST_CASE("messages that a client sent just before it left the session still reach the server") {
    TestSession session(1);
    session.server.RunInFrame(
        [&] { session.server.net.Spawn(session.server.net.Create("Diary"), 1); });
    session.Run(1);
    SessionPeer& client = session.clients[0];
    client.RunInFrame([&] {
        for (int i = 0; i < 500; ++i) client.Find(1).CallServer("bye");
        client.net.Stop(Net::CloseMode::Flush);
        client.net.object.Destroy();
    });
    session.Run(2);
    CHECK(session.server.LogText().size() > 500 * 5);
    CHECK(session.server.LogText().ends_with("bye, 2>9, end of 1's, "));
}
