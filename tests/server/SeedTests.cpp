#include "game/account/requests/ChatRequests.h"
#include "game/account/requests/GuildMemberRequests.h"
#include "game/account/requests/GuildWarRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/account/requests/SocialRequests.h"
#include "server/Photos.h"
#include "server/SeedAccounts.h"
#include "server/SeedCrowd.h"
#include "tests/server/World.h"

TEST_CASE("the generated test accounts have friends, photos, duels and achievements") {
    World world;
    const std::int64_t now = world.server.clock.Now();
    const std::vector<std::string> lines = CreateTestAccounts(world.server);
    CHECK(CreateTestAccounts(world.server) == lines);
    // The clock was moved to create events on several days, and then back.
    CHECK(std::abs(world.server.clock.Now() - now) < hour);
    for (const std::string& line : lines) {
        const std::string name = line.substr(0, line.find(':'));
        CAPTURE(name);
        TestPlayer player(world, name, KeepInitialProfile{});
        const StructMe me = player.GetAccount();
        CHECK((me.profile.welcome == 0) == (name == "new"));
        CHECK((me.profile.banned == 1) == (name == "banned"));
        if (name == "new" || name == "banned") continue;
        CHECK(HasPhoto(world.server.database, me.profile.user, me.profile.image1));
        CHECK(!me.achievements.empty());
        CHECK(player.SendRequest(FriendsRequest{}).users.size() == 10);
        CHECK(player.SendRequest(GetPvpRecordsLatest10Request{}).pvpRecords.size() >= 3);
        CHECK(me.exclusiveAchievement.exclusiveName.empty() == (name != "level30"));
        if (name == "level30") {
            CHECK(player.SendRequest(ChatNewsRequest{}).unread >= 4);
            CHECK(
                std::ranges::any_of(me.item, [](const auto& item) { return !item.gems.empty(); }));
        }
        if (name != "guild") continue;
        CHECK(me.guild->user == player.id);
        CHECK(player.SendRequest(GuildPkReportGetRequest{1}).logs.size() > 3);
    }
}

TEST_CASE("test accounts are not added to a database with real players") {
    World world;
    TestPlayer ann(world, "ann");
    CHECK_THROWS(CreateTestAccounts(world.server));
    CHECK(ann.GetRefusal(InfoMeRequest{}) == "");  // still signed in
}

TEST_CASE("players of a generated crowd can sign in and have friends and a guild") {
    World world;
    CreateTestAccounts(world.server);
    AddCrowd(world.server, 100);
    TestPlayer player(world, "crowd120", KeepInitialProfile{});
    CHECK(player.SendRequest(FriendsRequest{}).users.size() == 2);
    const std::int32_t guild = player.GetAccount().guild->id;
    CHECK(player.SendRequest(GuildDetailGetRequest{guild}).members.size() == 6);
}
