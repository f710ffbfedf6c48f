#include <random>

#include "game/account/requests/SignInRequests.h"
#include "server/NoticeBoard.h"
#include "tests/Mutate.h"
#include "tests/match/Visitor.h"

namespace {

// Between a phone and the game server. Its time passes with the phone's frames.
struct SlowLine {
    SlowLine(World& world, int seed) : world(world), chance(seed) {
        port.now = [&world] { return world.server.clock.Now(); };
    }

    void Take(const HttpRequest& request, const HttpPort::Respond& respond) {
        const bool waits = request.path == AwaitNoticesRequest::path;
        // Seconds, of the phone, which asks for most answers twice in ten.
        const bool isOnce = request.path == "/api/invite/ready" || request.path == "/im/news";
        const double patience = waits ? 14 : isOnce ? 10 : 5;
        const auto fail = [respond] { respond(504, "text/html", ""); };
        const auto isLost = [&] { return lost > 0 && int(chance() % 100) < lost; };
        const bool isSwallowed = request.path == swallowed;
        if (isSwallowed) swallowed.clear();
        if (isSwallowed || isCut || (!waits && isLost()))
            return After(isSwallowed || isCut ? patience : seconds, fail);
        const auto answer = [this, fail, respond, patience, cut = cuts, isHeard = !isLost()](
                                int code, std::string_view type, std::string_view text) {
            if (cut != cuts || !isHeard) return After(cut != cuts ? patience : seconds, fail);
            After(seconds, [this, fail, respond, patience, cut, code, type = std::string(type),
                            text = std::string(text)] {
                cut == cuts ? respond(code, type, text) : After(patience, fail);
            });
        };
        if (waits) return HoldForNotices(world.server, request, answer);
        answer(200, "application/json", world.server.Answer(request).text);
    }
    void After(double wait, std::function<void()> then) {
        wait > 0 ? (void)late.emplace(time + wait, std::move(then)) : then();
    }
    void Mend() {
        isCut = false;
        seconds = lost = 0;
    }
    void Cut(bool on) {
        isCut = on;
        cuts += on;
    }
    void Frame() {
        port.Poll();
        time += Clock::step;
        while (!late.empty() && late.begin()->first <= time) late.extract(late.begin()).mapped()();
    }

    World& world;
    std::mt19937 chance;
    double time = 0, seconds = 0;  // the latter until an answer comes
    int lost = 0;                  // of 100 requests, and of as many answers
    bool isCut = false;
    int cuts = 0;
    std::string swallowed;  // the path of the next request that gets no answer at all
    std::multimap<double, std::function<void()>> late;
    HttpPort port{"127.0.0.1", 0,
                  [this](const auto& request, const auto& respond) { Take(request, respond); }};
};

// Two friends whose battles end as they leave them, so that minutes pass in a blink.
struct Friends {
    explicit Friends(int seed = 1) : lines{{world, seed}, {world, seed + 1000}} {
        Restart(0);
        Restart(1);
        MakeFriends(*phones[0], *phones[1]);
    }
    void Restart(int which) {
        SlowLine& line = lines[which];
        line.Mend();
        phones[which].reset();
        phones[which] = std::make_unique<Visitor>(world, which ? "bob" : "ann", &line.port);
        Visitor& phone = *phones[which];
        phone.scenes.Register("BattleScene", [](Object&) {});
        phone.besides = [this, &line] {
            world.server.Poll();
            line.Frame();
        };
    }
    void Frame() {
        phones[0]->Frame();
        phones[1]->Frame();
        if (++frames % 60 > 0) return;
        ++world.server.clock.ahead;
        world.server.notices.Expire();
        for (const std::string& id : std::exchange(ordered, {}))
            world.server.matches.Hear({.matchRoomId = id, .port = 7});
        if (!world.server.matches.HasHost())
            world.server.matches.Offer("10.0.0.2", 0, [this](const BattleOrder* order) {
                if (order) ordered.push_back(order->matchRoomId);
            });
    }
    bool Until(std::function<bool()> due, double seconds = 20) {
        for (int left = int(seconds * 60); !due(); --left) {
            if (left == 0) return false;
            Frame();
        }
        return true;
    }
    void Play(double seconds) {
        (void)Until([] { return false; }, seconds);
    }

    World world;
    SlowLine lines[2];
    std::unique_ptr<Visitor> phones[2];
    std::vector<std::string> ordered;  // battles
    int frames = 0;
};

// What a player may do next, at home or in a battle.
void Act(Friends& both, int which, std::mt19937& chance) {
    Visitor& me = *both.phones[which];
    InviteService& invites = me.invites;
    const auto often = [&chance] { return chance() % 4 > 0; };
    if (chance() % 16 == 0) return both.Restart(which);
    if (!me.service) return me.scenes.Load("MainScene");
    MatchmakingService& service = *me.service;
    if (invites.invited.Get() && often()) return invites.InviteAccept(*invites.invited.Get());
    if (!invites.HasPaired() && often())
        return (void)invites.InviteCreate(both.phones[!which]->data.me->userId, TeamPlayMode::PVE);
    if (!service.IsClickable()) return;
    if (service.IsMatchmaking()) return service.CancelMatchmakingAsync();
    if (!invites.HasPaired()) return service.SingleAsync();
    often() ? service.TeamAsync(TeamPlayMode::SNOWBALL) : invites.InviteQuit();
}

}  // namespace

TEST_CASE("friends start together, however long answers take, and though one is lost") {
    Friends both;
    TeamUp(*both.phones[0], *both.phones[1]);
    for (SlowLine& line : both.lines) line.seconds = 2.5;
    both.Play(5);
    SUBCASE("one") {}
    SUBCASE("both at once") { both.phones[1]->service->TeamAsync(TeamPlayMode::PVE); }
    SUBCASE("one, whose friend's word is lost") { both.lines[1].swallowed = "/api/invite/ready"; }
    SUBCASE("one, whose question is lost") { both.lines[0].swallowed = "/api/team/start/pre"; }
    SUBCASE("one, whose friend hears nothing just then") {
        both.lines[1].swallowed = AwaitNoticesRequest::path;
        REQUIRE(both.Until([&] { return both.lines[1].swallowed.empty(); }));
    }
    const auto said = both.phones[0]->screen.toasts;
    both.phones[0]->service->TeamAsync(TeamPlayMode::PVE);
    CHECK(both.Until([&] { return !both.phones[0]->service && !both.phones[1]->service; }, 40));
    CHECK(both.phones[0]->screen.toasts == said);
}

TEST_CASE("who is cut off on the way to the battle comes after the friend") {
    Friends both;
    Visitor &ann = *both.phones[0], &bob = *both.phones[1];
    TeamUp(ann, bob);
    both.Play(1);
    ann.service->TeamAsync(TeamPlayMode::PVE);
    REQUIRE(both.Until([&] { return bob.service->IsMatchmaking(); }));
    both.lines[0].Cut(true);
    both.Play(15);
    CHECK(!bob.service);
    both.lines[0].Mend();
    CHECK(both.Until([&] { return !ann.service; }, 10));
}

TEST_CASE("who leaves, or begins the app anew, leaves the team for both, and can invite again") {
    Friends both;
    TeamUp(*both.phones[0], *both.phones[1]);
    both.lines[0].Cut(true);
    SUBCASE("leaves") { both.phones[0]->invites.InviteQuit(); }
    SUBCASE("begins anew") { both.Restart(0); }
    both.Play(12);
    both.lines[0].Mend();
    Visitor &ann = *both.phones[0], &bob = *both.phones[1];
    CHECK(both.Until([&] { return !bob.invites.HasPaired(); }));
    CHECK(std::ranges::count(bob.screen.toasts, "好友离开了小队……") == 1);
    CHECK(!ann.invites.HasPaired());
    CHECK(ann.Await(ann.invites.InviteCreate(bob.data.me->userId, TeamPlayMode::PVE)));
}

TEST_CASE("whose friend leaves as they start stays at home, and reads one true word") {
    for (int half = 0; half < 12; ++half) {
        CAPTURE(half);
        Friends both;
        Visitor &ann = *both.phones[0], &bob = *both.phones[1];
        TeamUp(ann, bob);
        both.Play(1);
        ann.screen.toasts.clear();
        ann.service->TeamAsync(TeamPlayMode::PVE);
        both.Play(half / 2 * 0.5);
        if (!ann.service) break;  // she is in the battle already
        half % 2 && !bob.service->IsMatchmaking() ? bob.invites.InviteQuit() : both.Restart(1);
        both.Play(10);
        REQUIRE(ann.service);
        CHECK(!ann.service->IsMatchmaking());
        CHECK(ann.screen.toasts == std::vector<std::string>{"好友离开了小队……"});
    }
}

TEST_CASE("whose friend has tried to start in vain can start at once") {
    Friends both;
    Visitor &ann = *both.phones[0], &bob = *both.phones[1];
    TeamUp(ann, bob);
    both.Play(1);
    both.lines[1].Cut(true);
    const auto said = bob.screen.toasts;
    ann.service->TeamAsync(TeamPlayMode::PVE);
    SUBCASE("until that ended") {
        REQUIRE(both.Until([&] { return !ann.service->IsMatchmaking(); }, 30));
        CHECK(ann.screen.toasts.back() == "好友离线了……");
    }
    SUBCASE("until they took it back") {
        both.Play(4);
        CHECK(!ann.service->IsClickable());
        both.Play(2);
        CHECK(ann.service->IsClickable());
        ann.service->CancelMatchmakingAsync();
        both.Play(1);
        CHECK(!ann.service->IsMatchmaking());
        both.lines[1].Mend();
        both.Play(20);  // the friend hears nothing of it
        CHECK(bob.screen.toasts == said);
    }
    both.lines[1].Mend();
    bob.service->TeamAsync(TeamPlayMode::PVE);
    CHECK(both.Until([&] { return !ann.service && !bob.service; }, 10));
}

TEST_CASE("who thinks better of a search leaves nobody alone who is on the way to the battle") {
    Friends both;
    Visitor &ann = *both.phones[0], &bob = *both.phones[1];
    bool isTeam = false;
    SUBCASE("strangers") {}
    SUBCASE("friends") {
        isTeam = true;
        TeamUp(ann, bob);
        both.Play(1);
    }
    both.lines[0].seconds = 2;
    isTeam ? ann.service->TeamAsync(TeamPlayMode::PVE) : ann.service->SingleAsync();
    const auto mayStop = [&] { return ann.service->IsClickable(); };
    if (!isTeam) REQUIRE(both.Until(mayStop));
    if (!isTeam) bob.service->SingleAsync();
    REQUIRE(both.Until([&] { return !bob.service; }));
    REQUIRE(both.Until(mayStop));
    ann.service->CancelMatchmakingAsync();
    CHECK(!mayStop());
    CHECK(both.Until([&] { return !ann.service; }, 10));
    const auto roomOf = [](const Visitor& who) {
        return who.app.Get<MatchData>().info.matchRoomId;
    };
    CHECK(roomOf(ann) == roomOf(bob));
}

TEST_CASE("only a friend who leaves the battle ends the team, and that is told at home") {
    Friends both;
    Visitor &ann = *both.phones[0], &bob = *both.phones[1];
    TeamUp(ann, bob);
    const auto play = [&](int companion) {
        ann.scenes.Load("BattleScene");
        ann.app.Get<MatchData>().info = {.userIdP1 = companion, .userIdP2 = ann.data.me->userId};
        ann.invites.OnCompanionQuit();
        both.Play(3);
        CHECK(bob.invites.HasPaired() == (companion != bob.data.me->userId));
        ann.scenes.Load("MainScene");
        both.Play(3);
    };
    play(999);
    CHECK(ann.invites.HasPaired());
    play(bob.data.me->userId);
    CHECK(!ann.invites.HasPaired());
    CHECK(!bob.invites.HasPaired());
    for (const Visitor* player : {&ann, &bob})
        CHECK(std::ranges::count(player->screen.toasts, "好友离开了小队……") == 1);
}

TEST_CASE("a request without an answer leaves no phone deaf") {
    Friends both;
    Visitor &ann = *both.phones[0], &bob = *both.phones[1];
    both.lines[1].swallowed = "/im/news";
    for (int times = 0; times < 2; ++times) {
        bob.invites.invited.Set({});
        CHECK(ann.Await(ann.invites.InviteCreate(bob.data.me->userId, TeamPlayMode::PVE)));
        CHECK(both.Until([&] { return bob.invites.invited.Get().has_value(); }));
    }
}

TEST_CASE("after any evening on bad lines two friends are a team for both, or for none") {
    for (int seed = 1; seed <= Rounds(20); ++seed) {
        CAPTURE(seed);
        std::mt19937 chance(seed);
        Friends both(seed);
        for (int step = 0; step < 30; ++step) {
            SlowLine& line = both.lines[chance() % 2];
            line.Cut(chance() % 6 == 0);
            line.seconds = chance() % 2 * 2.5;
            line.lost = chance() % 2 * 10;
            Act(both, chance() % 2, chance);
            both.Play(chance() % 8);
        }
        for (SlowLine& line : both.lines) line.Mend();
        Visitor &ann = *both.phones[0], &bob = *both.phones[1];
        for (int second = 0; second < 20; ++second) {
            for (Visitor* player : {&ann, &bob})
                if (!player->service)
                    player->scenes.Load("MainScene");
                else if (player->service->IsMatchmaking() && player->service->IsClickable())
                    player->service->CancelMatchmakingAsync();
            both.Play(1);
        }
        CHECK(ann.invites.GetInviteId() == bob.invites.GetInviteId());
        Visitor &first = seed % 2 ? ann : bob, &second = seed % 2 ? bob : ann;
        if (first.invites.HasPaired()) {
            first.service->TeamAsync(TeamPlayMode::PVE);
            CHECK(both.Until([&] { return !ann.service && !bob.service; }));
        } else {
            (void)first.invites.InviteCreate(second.data.me->userId, TeamPlayMode::PVE);
            CHECK(both.Until([&] { return second.invites.invited.Get().has_value(); }));
        }
    }
}
