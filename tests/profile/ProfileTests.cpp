#include "game/account/ShareCodes.h"
#include "game/account/requests/SocialRequests.h"
#include "game/data/Data.h"
#include "game/data/GSubjects.h"
#include "game/data/StructUser.h"
#include "game/equipment/EquipmentChanges.h"
#include "game/profile/Likes.h"
#include "game/profile/ParsedPlayerId.h"
#include "game/profile/ProfileChanges.h"
#include "tests/account/PhonePlayer.h"
#include "tests/account/UnreliableConnection.h"

TEST_CASE("other players see profile changes, and refused changes are undone") {
    World world;
    PhonePlayer ann(world, "ann"), bob(world, "bob");
    for (PhonePlayer* player : {&ann, &bob}) player->app.Provide<GSubjects>();
    const auto profileSeenByBob = [&] {
        return bob.Await(bob.api.Info(ann.data.me->userId, {})).data->profile;
    };
    const StructProfileAfter& ownProfile = ann.data.me->profile;

    const auto updateText = [&](const char* key, std::string value) {
        (void)ann.account.Execute<InfoMeUpdateRequest>(key, std::move(value));
    };
    const auto updateChoice = [&](const char* key, std::string value) {
        (void)ann.account.ExecuteOptimistic(InfoMeUpdateRequest{key, std::move(value)});
    };
    updateText("name", "小狐狸");
    updateChoice("city", "3205");
    updateChoice("gender", "2");
    CHECK(ownProfile.city == 3205);
    CHECK(ownProfile.name != "小狐狸");  // a name is only shown after the server has accepted it
    ann.WaitUntilSynced();
    CHECK(ownProfile.name == "小狐狸");
    CHECK(profileSeenByBob().name == "小狐狸");
    CHECK(profileSeenByBob().city == 3205);
    CHECK(profileSeenByBob().gender == "女");

    updateText("name", "<b>");
    updateChoice("city", "-1");
    (void)ann.account.ExecuteOptimistic(WearAchievementRequest{105});
    CHECK(ann.data.me->wearingAchievementId.Get() == 105);
    ann.WaitUntilSynced();
    CHECK(ownProfile.name == "小狐狸");
    CHECK(ownProfile.city == 3205);
    CHECK(ann.data.me->wearingAchievementId.Get() == 0);
}

static void RunFrames(PhonePlayer& player) {
    for (int frame = 0; frame < 50; ++frame) player.Frame();
}

TEST_CASE("likes are shown immediately, and undone if the server refuses them") {
    World world;
    PhonePlayer ann(world, "ann"), bob(world, "bob");
    for (PhonePlayer* player : {&ann, &bob}) player->app.Provide<GSubjects>();
    const int annId = ann.data.me->userId, bobId = bob.data.me->userId, nobody = 9999;
    const auto getRelationship = [](PhonePlayer& player, int userId) {
        return player.app.Get<GSubjects>().relation.Get(userId).Get();
    };
    std::string notifications;  // changes of Ann's relationship with `nobody`
    Relation& relation = ann.app.Get<GSubjects>().relation;
    relation.changed.Listen(ann.account, [&](int user, RelationshipType type) {
        if (user == nobody) notifications += std::to_string(int(type));
    });
    for (const int other : {bobId, nobody}) relation.Set(other, RelationshipType::NONE);
    (void)Like(ann.app, bobId);
    (void)Like(ann.app, nobody);
    CHECK(getRelationship(ann, bobId) == RelationshipType::MELIKE);
    RunFrames(ann);
    CHECK(getRelationship(ann, bobId) == RelationshipType::MELIKE);
    CHECK(notifications == "010");

    // Bob likes Ann back, although his phone does not know of her like. Her phone does not know of
    // the friendship either.
    (void)Like(bob.app, annId);
    CHECK(!getRelationship(bob, annId));
    RunFrames(bob);
    CHECK(getRelationship(bob, annId) == RelationshipType::FRIEND);
    REQUIRE(bob.Await(bob.api.Call<StarFriendRequest>(annId, true)));
    (void)Unlike(ann.app, bobId);
    RunFrames(ann);
    CHECK(getRelationship(ann, bobId) == RelationshipType::FRIEND);
    (void)Like(bob.app, annId);  // a repeated like changes nothing
    RunFrames(bob);
    CHECK(getRelationship(bob, annId) == RelationshipType::FRIEND);

    (void)RemoveFriend(bob.app, annId);
    CHECK(getRelationship(bob, annId) == RelationshipType::LIKEME);
    RunFrames(bob);
    CHECK(bob.Await(bob.api.Info(annId, {})).data->relationship == RelationshipType::LIKEME);
}

TEST_CASE("taking back a like does not end a friendship if the relationship cannot be loaded") {
    World world;
    UnreliableConnection connection(world);
    PhonePlayer ann(world, "ann", &connection.proxy), bob(world, "bob");
    for (PhonePlayer* player : {&ann, &bob}) player->app.Provide<GSubjects>();
    const int annId = ann.data.me->userId, bobId = bob.data.me->userId;
    REQUIRE(ann.Await(Like(ann.app, bobId)));
    REQUIRE(bob.Await(Like(bob.app, annId)));
    connection.defaultDelivery = [](const HttpRequest& request) {
        return request.path == InfoRequest::path ? Delivery::RequestLost : Delivery::Delivered;
    };
    ann.api.timeout = 1;
    CHECK(!ann.Await(Unlike(ann.app, bobId)));
    CHECK(bob.Await(bob.api.Info(annId, {})).data->relationship == RelationshipType::FRIEND);
}

TEST_CASE(
    "if the response to a like is lost, the phone still shows whether the game server has stored "
    "the like") {
    World world;
    UnreliableConnection connection(world);
    connection.defaultDelivery = [](const HttpRequest& request) {
        return request.path == LikeRequest::path ? Delivery::ResponseLost : Delivery::Delivered;
    };
    PhonePlayer ann(world, "ann", &connection.proxy), bob(world, "bob");
    ann.api.timeout = 1;
    Relation& relation = ann.app.Provide<GSubjects>().relation;
    relation.Set(bob.data.me->userId, RelationshipType::NONE);
    CHECK(!ann.Await(Like(ann.app, bob.data.me->userId)));
    CHECK(relation.Get(bob.data.me->userId).Get() == RelationshipType::MELIKE);

    relation.Set(bob.data.me->userId, RelationshipType::NONE);
    Task<Response<>> pendingLike = Like(ann.app, bob.data.me->userId);
    CHECK(ann.Await(RemoveFriend(ann.app, bob.data.me->userId)));
    CHECK(!ann.Await(std::move(pendingLike)));
    CHECK(relation.Get(bob.data.me->userId).Get() == RelationshipType::NONE);
}

TEST_CASE(
    "a like that the player takes back is removed, even if the server had not received the like "
    "yet") {
    World world;
    UnreliableConnection connection(world);
    connection.nextDeliveries[LikeRequest::path] = Delivery::RequestLost;
    PhonePlayer ann(world, "ann", &connection.proxy);
    TestPlayer bob(world, "bob");
    Relation& relation = ann.app.Provide<GSubjects>().relation;
    relation.Set(bob.id, RelationshipType::NONE);
    Task<Response<>> pendingLike = Like(ann.app, bob.id);
    CHECK(ann.Await(RemoveFriend(ann.app, bob.id)));
    CHECK(ann.Await(std::move(pendingLike)));
    CHECK(relation.Get(bob.id).Get() == RelationshipType::NONE);
    CHECK(ann.Await(ann.api.Info(bob.id, {})).data->relationship == RelationshipType::NONE);
}

TEST_CASE("public player IDs and invite codes are checked and converted to internal user IDs") {
    const std::string code = DecimalToBase32(123);
    const struct {
        ParsedPlayerId (*parseId)(std::string_view, std::int32_t);
        std::string text;
        int userId;
        std::string_view error;
    } entries[] = {
        {ParsePlayerId, "10123", 123, ""},
        {ParsePlayerId, "10007", 0, "不能自己点赞自己……"},
        {ParsePlayerId, "10000", 0, "玩家 ID 不对……"},
        {ParsePlayerId, "-2147483648", 0, "玩家 ID 不对……"},
        {ParsePlayerId, "10123456789012", 0, "玩家 ID 不对……"},
        {ParsePlayerId, "1o123", 0, "玩家 ID 不对……"},
        {ParsePlayerId, "10 123", 0, "玩家 ID 里有空格……"},
        {ParsePlayerId, "", 0, "玩家 ID 不能是空的……"},
        {ParseInviteCode, code, 123, ""},
        {ParseInviteCode, "来澄屿找我！邀请码：" + code + "，一起做梦", 123, ""},
        {ParseInviteCode, DecimalToBase32(7), 0, "不能自己邀请自己……"},
        {ParseInviteCode, "ABC0", 0, "邀请码不对……"},
        {ParseInviteCode, "ZZZZZZZZZZZZZZ" + code, 0, "邀请码不对……"},
        {ParseInviteCode, "🌷", 0, "邀请码不能是空的……"},
    };
    for (const auto& testCase : entries) {
        CAPTURE(testCase.text);
        const ParsedPlayerId parsed = testCase.parseId(testCase.text, 7);
        CHECK(parsed.userId == testCase.userId);
        CHECK(parsed.error == testCase.error);
    }
}
