// Checks how each request changes the state of a player and of the companion, whatever the player
// was doing before.
#include "game/account/requests/ChatRequests.h"
#include "game/account/requests/InviteRequests.h"
#include "tests/server/World.h"

using State = MatchmakingState;
using enum MatchmakingState;

namespace {

// Ann searches for a battle until she is in a certain state. From Matched on, Bob is her companion:
// a stranger, or the friend in her team. His phone knows the battle.
struct MatchFixture {
    MatchFixture(World& world, State state, bool isTeam)
        : world(world),
          isTeam(isTeam),
          ann(world, MakeUniqueName("ann")),
          bob(world, MakeUniqueName("bob")) {
        if (isTeam) {
            for (TestPlayer* player : {&ann, &bob}) player->PollNotices();
            const std::string invite = std::to_string(ann.SendRequest(InviteCreateRequest{}).id);
            bob.SendRequest(InviteAcceptRequest{std::to_string(ann.id), 0, invite});
        }
        if (state >= Created) ticket = CreateTicket(ann);
        if (state >= Searching) ann.SendRequest(GetTicketRequest{ticket});
        if (state >= Matched) {
            world.RegisterBattleServer();
            const std::string his = isTeam ? ticket : CreateTicket(bob);
            for (int polls = 0; polls < 2; ++polls) bob.SendRequest(GetTicketRequest{his});
            roomId = world.receivedBattleSetups.back().matchRoomId;
            world.server.battles.HandleReport({roomId, 7});
        }
        if (state >= Notified) ann.SendRequest(GetTicketRequest{ticket});
        if (state >= Connecting) ann.SendRequest(RoomExistedRequest{roomId});
        if (state == InBattle) ann.SendRequest(GetRoomRequest{.matchRoomId = roomId});
        REQUIRE(GetMatchState(ann) == state);
    }

    std::string MakeUniqueName(const char* name) const { return name + std::to_string(version); }
    State GetMatchState(const TestPlayer& player) const {
        return world.server.matchmaker[player.id].state;
    }
    std::string CreateTicket(TestPlayer& player) const {
        std::vector<MatchPlayer> players{{.userId = player.id, .version = version}};
        if (isTeam) players.push_back({.userId = player.id == ann.id ? bob.id : ann.id});
        return player.SendRequest(CreateTicketRequest{.players = players}).id;
    }

    World& world;
    const bool isTeam;
    static inline int createdMatchCount = 0;
    // Other matches use other versions, so that their players are never matched with these.
    const int version = ++createdMatchCount;
    TestPlayer ann, bob;
    std::string ticket, roomId;
};

struct TransitionCase {
    const char* request;
    void (*sendRequest)(MatchFixture&);
    std::array<State, 7> ann;  // Ann's state after the request, for each state before it
    // Bob's state after the request, for each state of Ann from Matched on.
    std::array<State, 4> bob;
};

constexpr std::array unchanged{Idle, Created, Searching, Matched, Notified, Connecting, InBattle};
constexpr std::array allIdle{Idle, Idle, Idle, Idle, Idle, Idle, Idle};
constexpr std::array idle{Idle, Idle, Idle, Idle},
    notificationShown{Notified, Notified, Notified, Notified};

void SendBobToBattle(MatchFixture& m) { (void)m.bob.TrySend(RoomExistedRequest{m.roomId}); }

void CheckTransitions(const TransitionCase& row, bool isTeam) {
    World world;
    for (const State before : unchanged) {
        CAPTURE(std::string(row.request));
        CAPTURE(before);
        MatchFixture match(world, before, isTeam);
        row.sendRequest(match);
        const auto column = std::size_t(before), first = std::size_t(Matched);
        CHECK(match.GetMatchState(match.ann) == row.ann[column]);
        if (column >= first) CHECK(match.GetMatchState(match.bob) == row.bob[column - first]);
    }
}

}  // namespace

TEST_CASE(
    "matchmaker: after each request of a player, this player and the matched stranger have the "
    "right search states") {
    constexpr std::array searching{Searching, Searching, Searching, Searching};
    // Bob can only enter the battle once Ann's phone knows about the match, too.
    constexpr std::array waiting{Searching, Connecting, Connecting, Connecting};
    const TransitionCase rows[] = {
        {"/match/create",
         [](MatchFixture& m) { m.CreateTicket(m.ann); },
         {Created, Created, Created, Created, Created, Created, Created},
         searching},
        {"/match/ticket",
         [](MatchFixture& m) { (void)m.ann.TrySend(GetTicketRequest{m.ticket}); },
         {Idle, Searching, Searching, Notified, Notified, Connecting, InBattle},
         notificationShown},
        {"/match/ticket, while a friend has started a battle",
         [](MatchFixture& m) {
             TestPlayer eve(m.world, m.MakeUniqueName("eve"));
             for (TestPlayer* player : {&m.ann, &eve}) player->PollNotices();
             const std::string invite = std::to_string(eve.SendRequest(InviteCreateRequest{}).id);
             m.ann.SendRequest(InviteAcceptRequest{std::to_string(eve.id), 0, invite});
             const CreateTicketRequest both{"", {{.userId = eve.id}, {.userId = m.ann.id}}};
             const std::string ticket = eve.SendRequest(both).id;
             m.ann.SendRequest(GetTicketRequest{ticket});
         },
         // Two battles of a player are at least three seconds apart.
         {Matched, Matched, Matched, Searching, Searching, Searching, Searching},
         searching},
        {"/match/stop", [](MatchFixture& m) { m.ann.SendRequest(StopSearchRequest{m.ticket}); },
         allIdle, searching},
        {"/match/stop, while the stranger enters the battle",
         [](MatchFixture& m) {
             SendBobToBattle(m);
             m.ann.SendRequest(StopSearchRequest{m.ticket});
         },
         {Idle, Idle, Idle, Idle, Notified, Connecting, Idle},
         waiting},
        {"/match/delete", [](MatchFixture& m) { m.ann.SendRequest(DeleteTicketRequest{m.ticket}); },
         allIdle, searching},
        {"/match/delete, while the stranger enters the battle",
         [](MatchFixture& m) {
             SendBobToBattle(m);
             m.ann.SendRequest(DeleteTicketRequest{m.ticket});
         },
         allIdle, waiting},
        {"/api/room/existed",
         [](MatchFixture& m) { (void)m.ann.TrySend(RoomExistedRequest{m.roomId}); },
         {Idle, Created, Searching, Connecting, Connecting, Connecting, InBattle},
         notificationShown},
        {"/api/room/existed, after the stranger has closed the app",
         [](MatchFixture& m) {
             m.bob.PollNotices([] { return false; });
             (void)m.ann.TrySend(RoomExistedRequest{m.roomId});
         },
         {Idle, Created, Searching, Searching, Searching, Connecting, InBattle},
         idle},
        {"/api/room/get/v4",
         [](MatchFixture& m) { (void)m.ann.TrySend(GetRoomRequest{.matchRoomId = m.roomId}); },
         {Idle, Created, Searching, InBattle, InBattle, InBattle, InBattle},
         notificationShown},
        {"/api/invite/away",
         [](MatchFixture& m) { m.ann.SendRequest(InviteAwayRequest{}); },
         {InBattle, InBattle, InBattle, InBattle, InBattle, InBattle, InBattle},
         searching},
        {"/api/invite/ready",
         [](MatchFixture& m) { (void)m.ann.TrySend(InviteReadyRequest{}); },
         {Idle, Created, Searching, Matched, Notified, Connecting, Idle},
         {Notified, Notified, Notified, Searching}},
        {"the sign-in of another app",
         [](MatchFixture& m) { m.ann.SendRequest(LoginChatRequest{}); }, allIdle, searching},
        {"/match/stop by the stranger",
         [](MatchFixture& m) {
             const std::string ticket = m.world.server.matchmaker[m.bob.id].search.ticket;
             m.bob.SendRequest(StopSearchRequest{ticket});
         },
         {Idle, Created, Searching, Searching, Searching, Connecting, InBattle},
         {Idle, Idle, Notified, Notified}},
    };
    for (const TransitionCase& row : rows) CheckTransitions(row, false);
}

TEST_CASE(
    "matchmaker: after each request of a player, this player and the friend in the team have the "
    "right search states") {
    const TransitionCase rows[] = {
        {"/match/create",
         [](MatchFixture& m) { m.CreateTicket(m.ann); },
         {Created, Created, Created, Created, Created, Created, Created},
         idle},
        {"/match/ticket",
         [](MatchFixture& m) { (void)m.ann.TrySend(GetTicketRequest{m.ticket}); },
         {Idle, Searching, Searching, Notified, Notified, Connecting, InBattle},
         notificationShown},
        {"/match/stop", [](MatchFixture& m) { m.ann.SendRequest(StopSearchRequest{m.ticket}); },
         allIdle, idle},
        {"/match/stop, while the friend enters the battle",
         [](MatchFixture& m) {
             SendBobToBattle(m);
             m.ann.SendRequest(StopSearchRequest{m.ticket});
         },
         {Idle, Idle, Idle, Notified, Notified, Connecting, Idle},
         {Connecting, Connecting, Connecting, Connecting}},
        {"/api/room/existed, after the friend has closed the app",
         [](MatchFixture& m) {
             m.bob.PollNotices([] { return false; });
             (void)m.ann.TrySend(RoomExistedRequest{m.roomId});
         },
         unchanged, notificationShown},
        {"/api/invite/ready",
         [](MatchFixture& m) { m.ann.SendRequest(InviteReadyRequest{}); },
         {Idle, Created, Searching, Matched, Notified, Connecting, Idle},
         {Notified, Notified, Notified, Idle}},
        {"the sign-in of another app",
         [](MatchFixture& m) { m.ann.SendRequest(LoginChatRequest{}); },
         {Idle, Created, Searching, Matched, Notified, Connecting, Idle},
         {Notified, Notified, Notified, Idle}},
        {"/api/invite/clear, which ends the team",
         [](MatchFixture& m) { m.ann.SendRequest(InviteClearRequest{}); },
         {Idle, Idle, Idle, Idle, Idle, Idle, InBattle},
         idle},
    };
    for (const TransitionCase& row : rows) CheckTransitions(row, true);
}

TEST_CASE(
    "matchmaker: delayed requests, and requests from the player's other phone, do not undo newer "
    "requests") {
    World world;
    TestPlayer ann(world, "ann");
    const auto stateOfAnn = [&] { return world.server.matchmaker[ann.id].state; };
    // Apps number their requests. The last six digits are the same for all requests of an app.
    const auto sendRequest = [&](const auto& request, int number, int app = 1) {
        const std::string form = records::ToForm(request), separator = form.empty() ? "" : "&";
        const std::string id =
            std::to_string(number * std::int64_t{RequestId::sessionFactor} + app);
        return world.server
            .HandleRequest({"POST", request.path, "", ann.token, form + separator + "deed=" + id})
            .json;
    };
    const CreateTicketRequest create{.players = {{.userId = ann.id}}};

    sendRequest(DeleteTicketRequest{}, 2);  // cancels a search whose first request arrives later
    sendRequest(InviteAwayRequest{}, 3);
    sendRequest(InviteReadyRequest{}, 5);
    sendRequest(create, 1);
    CHECK(stateOfAnn() == Idle);

    sendRequest(create, 6);
    for (const int app : {1, 2}) {
        sendRequest(DeleteTicketRequest{}, 4, app);
        sendRequest(InviteReadyRequest{}, 4, app);
    }
    sendRequest(InviteAwayRequest{}, 4);
    CHECK(stateOfAnn() == Created);
    // Otherwise the other phone would enter the battle that this search finds.
    const std::string& ticket = world.server.matchmaker[ann.id].search.ticket;
    CHECK(sendRequest(StopSearchRequest{"old"}, 7, 2).find(ticket) == std::string::npos);
    CHECK(stateOfAnn() == Created);

    sendRequest(InviteAwayRequest{}, 8);
    sendRequest(InviteReadyRequest{}, 7);  // sent before the battle, but received late
    // The player's other phone reports that it shows the home screen.
    sendRequest(InviteReadyRequest{}, 9, 2);
    CHECK(stateOfAnn() == InBattle);
}
