#include <doctest/doctest.h>

#include "game/account/ShareCodes.h"
#include "game/platform/Mini.h"

TEST_CASE("version numbers are compared by their parts, not as text") {
    CHECK(VersionCompare("1.2", "1.2.0") == 0);
    CHECK(VersionCompare("1.10", "1.9") == 1);
    CHECK(VersionCompare("2.0.1", "2.1") == -1);
    CHECK_THROWS(VersionCompare("1.x", "1.2"));
}

TEST_CASE("links that open the game can invite a friend or start a team") {
    App app;
    app.log.enable = false;
    Mini mini(app);
    std::vector<Mini::ShareTeamPlayParams> invitations;
    mini.teamInviteReceived.Listen(app, [&](const auto& params) { invitations.push_back(params); });
    const std::string shareCode = IdEncode(10007);
    const Mini::Query links[] = {
        {},
        {{"source", "default"}, {"userId", shareCode}},
        {{"source", "playWithMe"}, {"invitor", shareCode}, {"roomId", "5"}},
        {{"_team_action", "team_up"}, {"invitor", ""}},
        {{"_team_action", "create"}, {"invitor", shareCode}},
    };
    for (const Mini::Query& link : links) {
        mini.CheckShareFriendParams(link);
        mini.CheckShareTeamPlayParams(link);
    }
    CHECK(mini.friendInviteUserId.Get() == 10007);
    REQUIRE(invitations.size() == 2);
    CHECK(invitations[0].Invitor == "10007");
    CHECK(invitations[0].RoomId == "5");
    CHECK(!invitations[0].Action);
    CHECK(!invitations[1].Invitor);

    mini.OnAppShow(R"({"scene":990001,"showFrom":1,"query":{"source":"default","userId":"x"}})");
    mini.OnAppShow("{");
    CHECK(mini.scene == "990001");
    mini.OnAppShow(R"({"showFrom":10,"query":{"_team_action":"team_up","invitor":")" + shareCode +
                   R"("}})");
    CHECK(invitations.size() == 3);

    CHECK(!mini.wasLaunchedByTeamInvite);
    mini.CheckIsTeamPlayerShare(links[2]);
    mini.CheckIsTeamPlayerShare(links[0]);
    CHECK(mini.wasLaunchedByTeamInvite);
}
