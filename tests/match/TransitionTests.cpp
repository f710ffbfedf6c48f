// Checks how the requests of matchmaking change the state of a player and of the companion, for
// each state that the player can be in.
#include "game/account/requests/InviteRequests.h"
#include "tests/server/World.h"

using State = MatchmakingState;
using enum MatchmakingState;

namespace {

// Brings Ann into the given state. Bob is a stranger, or the friend in her team. From Matched on,
// the two have been matched, and Bob's phone knows the battle.
struct MatchFixture {
    MatchFixture(World& world, State state, bool isWithFriend)
        : world(world),
          isWithFriend(isWithFriend),
          ann(world, MakeUniqueName("ann")),
          bob(world, MakeUniqueName("bob")) {
        ann.battleVersion = bob.battleVersion = version;
        world.RegisterBattleServer(version, version);
        if (isWithFriend) {
            for (TestPlayer* player : {&ann, &bob}) player->PollNotices();
            const std::string invite = std::to_string(ann.SendRequest(InviteCreateRequest{}).id);
            bob.SendRequest(InviteAcceptRequest{std::to_string(ann.id), 0, invite});
        }
        if (state >= Created) ticket = CreateSearch(ann);
        if (state >= Searching) ann.SendRequest(GetTicketRequest{ticket});
        if (state >= Matched) {
            const std::string his = isWithFriend ? ticket : CreateSearch(bob);
            for (int polls = 0; polls < 2; ++polls) bob.SendRequest(GetTicketRequest{his});
            roomId = world.receivedBattleSetups.back().matchRoomId;
            world.server.battles.HandleReport({roomId, 7});
        }
        if (state >= Notified) ann.SendRequest(GetTicketRequest{ticket});
        if (state == InBattle) ann.SendRequest(GetRoomRequest{.matchRoomId = roomId});
        REQUIRE(GetMatchState(ann) == state);
    }

    std::string MakeUniqueName(const char* name) const { return name + version; }
    State GetMatchState(const TestPlayer& player) const {
        return world.server.matchmaker[player.id].state;
    }
    std::string CreateSearch(TestPlayer& player) const {
        std::vector<MatchPlayer> players{{.userId = player.id}};
        if (isWithFriend) players.push_back({.userId = player.id == ann.id ? bob.id : ann.id});
        const auto response = player.TrySend(CreateTicketRequest{.players = players});
        return response.data.value_or(MatchTicket{}).id;
    }

    World& world;
    const bool isWithFriend;
    static inline int createdMatchCount = 0;
    // Version of the players' apps. It is different in each fixture, because only players with the
    // same version are matched: so Ann and Bob never meet players of another fixture.
    const std::string version = std::to_string(++createdMatchCount);
    TestPlayer ann, bob;
    std::string ticket;  // ID of Ann's search
    std::string roomId;
};

struct SearchTransitionCase {
    const char* request;  // shown if the test fails
    void (*sendRequest)(MatchFixture&);
    std::array<State, 6> ann;  // Ann's state after the request, for each state before it
    // Bob's state after the request, if Ann was Matched, Notified or InBattle before it.
    std::array<State, 3> bob;
};

constexpr std::array unchanged{Idle, Created, Searching, Matched, Notified, InBattle};
constexpr std::array allIdle{Idle, Idle, Idle, Idle, Idle, Idle};
constexpr std::array allInBattle{InBattle, InBattle, InBattle, InBattle, InBattle, InBattle};
constexpr std::array notified{Notified, Notified, Notified};

void CheckSearchTransitions(const SearchTransitionCase& row, bool isWithFriend) {
    World world;
    for (const State before : unchanged) {
        CAPTURE(std::string(row.request));
        CAPTURE(before);
        MatchFixture match(world, before, isWithFriend);
        row.sendRequest(match);
        const auto column = std::size_t(before), first = std::size_t(Matched);
        CHECK(match.GetMatchState(match.ann) == row.ann[column]);
        if (column >= first) CHECK(match.GetMatchState(match.bob) == row.bob[column - first]);
    }
}

}  // namespace

TEST_CASE(
    "matchmaker: after any request of a player, the server knows whether this player and the "
    "matched stranger are idle, searching, matched or in battle") {
    // Bob's states if Ann leaves the match. He searches on if her phone did not know the battle
    // yet. Once both phones know it, he stays in the match, whatever she does.
    constexpr std::array searchesOn{Searching, Notified, Notified};
    const SearchTransitionCase rows[] = {
        {"/match/create",
         [](MatchFixture& m) { (void)m.CreateSearch(m.ann); },
         {Created, Created, Created, Created, Created, Created},
         searchesOn},
        {"/match/create by a friend, for both",
         [](MatchFixture& m) {
             TestPlayer eve(m.world, m.MakeUniqueName("eve"));
             for (TestPlayer* player : {&m.ann, &eve}) player->PollNotices();
             const std::string invite = std::to_string(eve.SendRequest(InviteCreateRequest{}).id);
             m.ann.SendRequest(InviteAcceptRequest{std::to_string(eve.id), 0, invite});
             (void)eve.TrySend(CreateTicketRequest{"", {{.userId = eve.id}, {.userId = m.ann.id}}});
         },
         {Created, Created, Created, Created, Notified, InBattle},
         searchesOn},
        {"/match/ticket",
         [](MatchFixture& m) { (void)m.ann.TrySend(GetTicketRequest{m.ticket}); },
         {Idle, Searching, Searching, Notified, Notified, InBattle},
         notified},
        {"/match/stop",
         [](MatchFixture& m) { m.ann.SendRequest(StopSearchRequest{m.ticket}); },
         {Idle, Idle, Idle, Idle, Notified, InBattle},
         searchesOn},
        {"/match/delete", [](MatchFixture& m) { m.ann.SendRequest(DeleteTicketRequest{m.ticket}); },
         allIdle, searchesOn},
        {"/api/room/get/v4",
         [](MatchFixture& m) { (void)m.ann.TrySend(GetRoomRequest{.matchRoomId = m.roomId}); },
         {Idle, Created, Searching, InBattle, InBattle, InBattle},
         notified},
        {"/api/invite/away", [](MatchFixture& m) { m.ann.SendRequest(InviteAwayRequest{}); },
         allInBattle, searchesOn},
        {"/api/invite/ready",
         [](MatchFixture& m) { (void)m.ann.TrySend(InviteReadyRequest{}); },
         {Idle, Created, Searching, Matched, Notified, Idle},
         notified},
        {"/match/stop by the stranger",
         [](MatchFixture& m) {
             const std::string ticket = m.world.server.matchmaker[m.bob.id].search.ticket;
             m.bob.SendRequest(StopSearchRequest{ticket});
         },
         {Idle, Created, Searching, Searching, Notified, InBattle},
         {Idle, Notified, Notified}},
    };
    for (const SearchTransitionCase& row : rows) CheckSearchTransitions(row, false);
}

TEST_CASE(
    "matchmaker: after any request of a player, the server knows whether this player and the "
    "friend in the team are idle, searching, matched or in battle") {
    constexpr std::array stopsToo{Idle, Notified, Notified};
    const SearchTransitionCase rows[] = {
        {"/match/create",
         [](MatchFixture& m) { (void)m.CreateSearch(m.ann); },
         {Created, Created, Searching, Created, Notified, InBattle},
         {Created, Notified, Notified}},
        {"/match/create after a return from the battle",
         [](MatchFixture& m) {
             m.ann.SendRequest(InviteReadyRequest{});
             (void)m.CreateSearch(m.ann);
         },
         {Created, Created, Searching, Created, Notified, Created},
         {Created, Notified, Created}},
        {"/match/ticket",
         [](MatchFixture& m) { (void)m.ann.TrySend(GetTicketRequest{m.ticket}); },
         {Idle, Searching, Searching, Notified, Notified, InBattle},
         notified},
        {"/match/stop",
         [](MatchFixture& m) { m.ann.SendRequest(StopSearchRequest{m.ticket}); },
         {Idle, Idle, Idle, Idle, Notified, InBattle},
         stopsToo},
        {"/api/invite/away", [](MatchFixture& m) { m.ann.SendRequest(InviteAwayRequest{}); },
         allInBattle, stopsToo},
        {"/api/invite/ready",
         [](MatchFixture& m) { m.ann.SendRequest(InviteReadyRequest{}); },
         {Idle, Created, Searching, Matched, Notified, Idle},
         notified},
        {"/api/invite/clear, which ends the team",
         [](MatchFixture& m) { m.ann.SendRequest(InviteClearRequest{}); },
         {Idle, Idle, Idle, Idle, Idle, InBattle},
         {Idle, Idle, Idle}},
    };
    for (const SearchTransitionCase& row : rows) CheckSearchTransitions(row, true);
}

TEST_CASE("matchmaker: a search ends if the phone does not poll any more") {
    World world;
    for (const State state : {Created, Searching, Matched, Notified}) {
        CAPTURE(state);
        MatchFixture match(world, state, false);
        const int timeout = matchmaking::silenceTimeout[std::size_t(state)];
        for (const int seconds : {timeout, 1}) {
            CHECK(match.GetMatchState(match.ann) == state);
            world.server.MoveClock(seconds);
            match.bob.TrySend(GetTicketRequest{});
        }
        CHECK(match.GetMatchState(match.ann) == Idle);
    }
}
