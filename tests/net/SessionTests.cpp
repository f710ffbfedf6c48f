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

// Logs each call and each changed value that it receives.
class Diary : public NetComponent {
public:
    explicit Diary(Object& object) : NetComponent(object) {
        number.changed.Listen(*this, [this](int before, int now) {
            Write(std::to_string(before) + ">" + std::to_string(now));
        });
    }

    void OnSpawn() override {
        Write("spawn " + std::to_string(number.Get()));
        if (!session.IsServer()) return;
        number.Set(1);
        Say("born");
        number.Set(2);
    }

    void OnDespawn() override {
        if (session.IsServer()) {
            number.Set(9);
            Say("farewell");
        }
        Write("end of " + std::to_string(net.Owner()) + "'s");
    }

    void Write(std::string line) {
        if (line == "fault") throw std::runtime_error("a faulty rule");
        if (&App::Current() == &app) app.Get<std::string>() += line + ", ";
    }

    NetVariable<std::int32_t> number{*this};
    ClientRpc<std::string> Say{*this, &Diary::Write};
    ServerRpc<std::string> Ask{*this, &Diary::Write};
};

struct Writer {
    Writer() {
        app.Provide<std::string>();
        app.log.enable = false;
        net.Register("Diary", [](Object& object) { object.Add<Diary>(); });
    }
    std::string Text() const { return app.Get<std::string>(); }
    Diary& Find(NetId id) const { return *net.Find<Diary>(id); }

    // Runs a function within a frame of this peer, like the code of the game.
    void Act(std::function<void()> act) {
        app.loop.Delay(app, 0, std::move(act));
        app.Frame();
    }

    App app;
    NetSession& net = app.root.AddChild("battle").Add<NetSession>();
};

struct Writers {
    explicit Writers(int count) : clients(static_cast<std::size_t>(count)) {
        server.net.StartAs(NetRole::Server,
                           std::make_shared<Net::ReliableTransport>(
                               network.Open(serverPort),
                               Net::Authentication{[](std::uint64_t) { return Net::Key{}; }}, 0));
        for (Writer& client : clients) Join(client);
        Run(1);
    }

    void Join(Writer& client) {
        ++lastPort;
        client.net.StartAs(NetRole::Client,
                           std::make_shared<Net::ReliableTransport>(
                               network.Open(lastPort), SimNetwork::At(serverPort),
                               Net::Ticket{.user = lastPort}, client.app.loop.clock.realTime));
    }

    void Run(double seconds) {
        for (const double end = network.now + seconds; network.now < end;
             network.now += Clock::step) {
            server.app.Frame();
            for (Writer& client : clients) client.app.Frame();
        }
    }

    SimNetwork network{{.delay = 0.05}};
    std::uint16_t lastPort = serverPort;
    Writer server;
    std::deque<Writer> clients;
};

NetId Live(Writer& server, ClientId owner) {
    Object& object = server.net.Create("Diary");
    server.net.Spawn(object, owner);
    Diary& diary = *object.Find<Diary>();
    diary.Say("a");
    diary.number.Set(3);
    diary.number.Set(4);
    diary.Say("b");
    diary.number.Set(4);  // the value stays the same, so nothing is sent
    diary.Say("c");
    diary.number.Resend();
    diary.Say("d");
    server.net.Despawn(object);
    diary.number.Set(5);
    diary.Say("not any more");
    return diary.net.Id();
}

}  // namespace

TEST_CASE("clients receive calls and changed values in the order of the server") {
    Writers writers(1);
    writers.server.Act([&] { Live(writers.server, 1); });
    writers.Run(1);
    CHECK(writers.clients[0].Text() ==
          "spawn 2, born, a, 2>4, b, c, 4>4, d, 4>9, farewell, end of 1's, ");

    Writer host;
    host.net.StartAs(NetRole::Host);
    host.Act([&] { Live(host, 0); });
    CHECK(host.Text() ==
          "spawn 0, 0>1, born, 1>2, a, 2>3, 3>4, b, c, d, 4>9, farewell, end of 0's, 9>5, ");
}

TEST_CASE("a lasting delay of all messages counts as extra latency only for a while") {
    Writers writers(1);
    Writer &server = writers.server, &client = writers.clients[0];
    server.Act([&] { server.net.Spawn(server.net.Create("Diary")); });
    const auto hear = [&](double seconds) {
        for (int i = 0; i < int(seconds * 20); ++i) {
            server.Find(1).number.Set(i);
            writers.Run(0.05);
        }
        return client.net.ExtraLatency();
    };
    CHECK(hear(1) == 0);
    client.app.Frame(0.4);
    CHECK(hear(1) == doctest::Approx(0.4).epsilon(0.1));
    CHECK(hear(60) == 0);
}

TEST_CASE("a client that joins late receives the current state, but no past events") {
    Writers writers(1);
    writers.server.Act([&] {
        for (int i = 0; i < 3; ++i) writers.server.net.Spawn(writers.server.net.Create("Diary"));
        writers.server.Find(2).number.Set(7);
        writers.server.net.Despawn(writers.server.Find(3).object);
    });
    Writer& late = writers.clients.emplace_back();
    late.net.connected.Listen(late.app, [&](ClientId id) {
        late.app.Get<std::string>() += "connected as " + std::to_string(id);
    });
    writers.Join(late);
    writers.Run(1);
    CHECK(late.Text() == "spawn 2, spawn 7, connected as 2");
}

TEST_CASE("a session continues after errors, disconnects and forbidden calls") {
    const struct {
        std::string what;
        std::function<void(Writers&, Diary& atServer, Diary& atOwner, Diary& atFriend)> act;
        std::string server, owner, companion;  // expected log of each peer after the spawn
    } cases[] = {
        {"an exception in a handler ends neither the frame nor the connection",
         [](Writers&, Diary& server, Diary& owner, Diary&) {
             server.Say("fault");
             server.Say("a");
             owner.Ask("fault");
             owner.Ask("b");
         },
         "b, ", "a, ", "a, "},
        {"a call can be sent to a single client",
         [](Writers&, Diary& server, Diary&, Diary&) { server.Say.To(2, "psst"); }, "", "",
         "psst, "},
        {"only the owner can call the server, and only the server can set values",
         [](Writers&, Diary&, Diary& owner, Diary& companion) {
             CHECK_THROWS_AS(companion.Ask("a"), std::logic_error);
             CHECK_THROWS_AS(owner.Say("a"), std::logic_error);
             CHECK_THROWS_AS(owner.number.Set(3), std::logic_error);
         },
         "", "", ""},
        {"a disconnected client receives the reason, and its objects are removed",
         [](Writers& writers, Diary&, Diary&, Diary&) {
             Writer& client = writers.clients[0];
             client.net.disconnected.Listen(client.app, [&](ClientId id,
                                                            const Net::TransportEvent& news) {
                 client.app.Get<std::string>() += std::to_string(id) + " lost: " + news.text + ", ";
             });
             writers.server.net.Disconnect(1, "强制断开连接");
         },
         "2>9, end of 1's, ", "0 lost: 强制断开连接, end of 1's, ", "2>9, farewell, end of 1's, "},
        {"a client can reconnect while it handles a notification",
         [](Writers& writers, Diary& server, Diary& owner, Diary&) {
             Writer& client = writers.clients[0];
             owner.number.changed.Listen(client.app, [&](int, int) { writers.Join(client); });
             server.number.Set(3);
         },
         "2>3, 3>9, end of 1's, ", "2>3, end of 1's, ", "2>3, 3>9, farewell, end of 1's, "},
    };
    for (const auto& [what, act, server, owner, companion] : cases) {
        CAPTURE(what);
        Writers writers(2);
        writers.server.Act(
            [&] { writers.server.net.Spawn(writers.server.net.Create("Diary"), 1); });
        writers.Run(1);
        std::vector<Writer*> all{&writers.server, &writers.clients[0], &writers.clients[1]};
        for (Writer* writer : all) writer->app.Get<std::string>().clear();
        writers.server.Act(
            [&] { act(writers, all[0]->Find(1), all[1]->Find(1), all[2]->Find(1)); });
        writers.Run(2);
        CHECK(all[0]->Text() == server);
        CHECK(all[1]->Text() == owner);
        CHECK(all[2]->Text() == companion);
    }
}

TEST_CASE("messages that were sent before the scene ended still arrive") {
    Writers writers(1);
    writers.server.Act([&] { writers.server.net.Spawn(writers.server.net.Create("Diary"), 1); });
    writers.Run(1);
    Writer& client = writers.clients[0];
    client.Act([&] {
        for (int i = 0; i < 500; ++i) client.Find(1).Ask("bye");
        client.net.Stop(Net::CloseMode::Flush);
        client.net.object.Destroy();
    });
    writers.Run(2);
    CHECK(writers.server.Text().size() > 500 * 5);
    CHECK(writers.server.Text().ends_with("bye, 2>9, end of 1's, "));
}
