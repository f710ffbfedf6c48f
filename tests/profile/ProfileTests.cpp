#include "game/account/ShareCodes.h"
#include "game/account/requests/SocialRequests.h"
#include "game/data/GSubjects.h"
#include "game/equipment/EquipmentChanges.h"
#include "game/profile/Likes.h"
#include "game/profile/ParsedPlayerId.h"
#include "game/profile/ProfileChanges.h"
#include "tests/account/BadLine.h"
#include "tests/account/PhonePlayer.h"

TEST_CASE("other players see profile changes, and refused changes are undone") {
    World world;
    PhonePlayer ann(world, "ann"), bob(world, "bob");
    for (PhonePlayer* player : {&ann, &bob}) player->app.Provide<GSubjects>();
    const auto seen = [&] {
        return bob.Await(bob.api.Info(ann.data.me->userId, {})).data->profile;
    };
    const StructProfileAfter& own = ann.data.me->profile;

    const auto write = [&](const char* key, std::string value) {
        (void)ann.account.Execute<InfoMeUpdateRequest>(key, std::move(value));
    };
    const auto choose = [&](const char* key, std::string value) {
        (void)ann.account.ExecuteOptimistic(InfoMeUpdateRequest{key, std::move(value)});
    };
    write("name", "小狐狸");
    choose("city", "3205");
    choose("gender", "2");
    CHECK(own.city == 3205);
    CHECK(own.name != "小狐狸");  // a name is only shown after the server has accepted it
    ann.Settle();
    CHECK(own.name == "小狐狸");
    CHECK(seen().name == "小狐狸");
    CHECK(seen().city == 3205);
    CHECK(seen().gender == "女");

    write("name", "<b>");
    choose("city", "-1");
    (void)ann.account.ExecuteOptimistic(WearAchievementRequest{105});
    CHECK(ann.data.me->wearingAchievementId.Get() == 105);
    ann.Settle();
    CHECK(own.name == "小狐狸");
    CHECK(own.city == 3205);
    CHECK(ann.data.me->wearingAchievementId.Get() == 0);
}

static void Wait(PhonePlayer& player) {
    for (int frame = 0; frame < 50; ++frame) player.Frame();
}

TEST_CASE("likes are shown immediately, and undone if the server refuses them") {
    World world;
    PhonePlayer ann(world, "ann"), bob(world, "bob");
    for (PhonePlayer* player : {&ann, &bob}) player->app.Provide<GSubjects>();
    const int annId = ann.data.me->userId, bobId = bob.data.me->userId, nobody = 9999;
    const auto standing = [](PhonePlayer& player, int to) {
        return player.app.Get<GSubjects>().relation.Get(to).Get();
    };
    std::string heard;  // changes that a list of players receives
    Relation& relation = ann.app.Get<GSubjects>().relation;
    relation.changed.Listen(ann.account, [&](int user, RelationshipType type) {
        if (user == nobody) heard += std::to_string(int(type));
    });
    for (const int other : {bobId, nobody}) relation.Set(other, RelationshipType::NONE);
    (void)Like(ann.app, bobId);
    (void)Like(ann.app, nobody);
    CHECK(standing(ann, bobId) == RelationshipType::MELIKE);
    Wait(ann);
    CHECK(standing(ann, bobId) == RelationshipType::MELIKE);
    CHECK(heard == "010");

    // Bob likes ann back, although his phone does not know of her like. Her phone does not know of
    // the friendship either.
    (void)Like(bob.app, annId);
    CHECK(!standing(bob, annId));
    Wait(bob);
    CHECK(standing(bob, annId) == RelationshipType::FRIEND);
    REQUIRE(bob.Await(bob.api.Call<StarFriendRequest>(annId, true)));
    (void)Unlike(ann.app, bobId);
    Wait(ann);
    CHECK(standing(ann, bobId) == RelationshipType::FRIEND);
    (void)Like(bob.app, annId);  // a repeated like changes nothing
    Wait(bob);
    CHECK(standing(bob, annId) == RelationshipType::FRIEND);

    (void)RemoveFriend(bob.app, annId);
    CHECK(standing(bob, annId) == RelationshipType::LIKEME);
    Wait(bob);
    CHECK(bob.Await(bob.api.Info(annId, {})).data->relationship == RelationshipType::LIKEME);
}

TEST_CASE("a like whose response is lost is shown as the game server stored it") {
    World world;
    BadLine line(world);
    line.usual = [](const HttpRequest& request) {
        return request.path == LikeRequest::path ? Fate::LosesAnswer : Fate::Arrives;
    };
    PhonePlayer ann(world, "ann", &line.port), bob(world, "bob");
    ann.api.timeout = 1;
    Relation& relation = ann.app.Provide<GSubjects>().relation;
    relation.Set(bob.data.me->userId, RelationshipType::NONE);
    CHECK(!ann.Await(Like(ann.app, bob.data.me->userId)));
    CHECK(relation.Get(bob.data.me->userId).Get() == RelationshipType::MELIKE);

    relation.Set(bob.data.me->userId, RelationshipType::NONE);
    Task<Response<>> liking = Like(ann.app, bob.data.me->userId);
    CHECK(ann.Await(RemoveFriend(ann.app, bob.data.me->userId)));
    CHECK(!ann.Await(std::move(liking)));
    CHECK(relation.Get(bob.data.me->userId).Get() == RelationshipType::NONE);
}

TEST_CASE("a like that is withdrawn before it has arrived is removed") {
    World world;
    BadLine line(world);
    line.next[LikeRequest::path] = Fate::IsLost;
    PhonePlayer ann(world, "ann", &line.port);
    TestPlayer bob(world, "bob");
    Relation& relation = ann.app.Provide<GSubjects>().relation;
    relation.Set(bob.id, RelationshipType::NONE);
    Task<Response<>> liking = Like(ann.app, bob.id);
    CHECK(ann.Await(RemoveFriend(ann.app, bob.id)));
    CHECK(ann.Await(std::move(liking)));
    CHECK(relation.Get(bob.id).Get() == RelationshipType::NONE);
    CHECK(ann.Await(ann.api.Info(bob.id, {})).data->relationship == RelationshipType::NONE);
}

TEST_CASE("a player ID or invite code is checked and converted to a user ID") {
    const std::string code = DecimalToBase32(123);
    const struct {
        ParsedPlayerId (*read)(std::string_view, std::int32_t);
        std::string text;
        int userId;
        std::string_view fault;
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
    for (const auto& entry : entries) {
        CAPTURE(entry.text);
        const ParsedPlayerId read = entry.read(entry.text, 7);
        CHECK(read.userId == entry.userId);
        CHECK(read.error == entry.fault);
    }
}
