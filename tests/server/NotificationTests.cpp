#include "game/account/requests/ChatRequests.h"
#include "game/account/requests/GuildRequests.h"
#include "game/account/requests/InviteRequests.h"
#include "game/account/requests/SocialRequests.h"
#include "game/chat/ConversationId.h"
#include "tests/server/World.h"

namespace {

// Two friends, just after the server has started. Bob's phone shows notifications, and his game is
// closed.
struct FriendWithPhone {
    FriendWithPhone() {
        ann.SendRequest(LikeRequest{bob.id});
        bob.SendRequest(LikeRequest{ann.id});
        AddPhone();
        world.server.pushSender.onSend =
            [this](std::int32_t player, const PushNotification& notification, int lifetime) {
                CHECK(player == bob.id);
                notifications.push_back(notification.text + " " + notification.target +
                                        (lifetime == 600 ? " for ten minutes" : ""));
            };
    }

    void AddPhone() {
        world.server.database.Execute("INSERT INTO phone VALUES ('https://push.test', ?, '', '')",
                                      bob.id);
        world.server.Commit();
    }

    // Lets so much time pass that players who have sent no request in it are offline.
    void PassTime() {
        for (int second = 0; second < 20; ++second) {
            world.server.MoveClock(1);
            world.server.notices.Update();
        }
    }

    // Bob's client confirms everything that it has received, and waits for further notices.
    void PollAsBob(bool isHidden) {
        constexpr auto latest = std::numeric_limits<std::int64_t>::max();
        world.server.notices.HandlePoll(bob.id, {"", latest, latest, isHidden}, [](auto) {});
    }

    void WriteAsAnn(const std::string& guild = "") {
        ChatMessage message{.clientMsgID = std::to_string(++messageCount), .groupID = guild};
        if (guild.empty()) message.recvID = std::to_string(bob.id);
        message.textElem = TextElem{"早"};
        ann.SendRequest(SendChatMessageRequest{message});
        for (int repetition = 0; repetition < 2; ++repetition)
            guild.empty() ? ann.SendRequest(PushRequest{bob.id})
                          : ann.SendRequest(PushToGuildRequest{std::stoi(guild)});
    }

    std::vector<std::string> TakeNotifications() {
        ann.GetAccount();  // the server sends the notifications between two requests
        return std::exchange(notifications, {});
    }

    World world;
    TestPlayer ann{world, "ann"}, bob{world, "bob"};
    int messageCount = 0;
    std::vector<std::string> notifications;
};

}  // namespace

TEST_CASE("notifications: phones show messages that their player has not seen, once") {
    FriendWithPhone test;
    const std::vector<std::string> none, one{"ann发来新消息！ " + std::to_string(test.ann.id)};
    // The server waits, because Bob's game may be open and connect again after a restart.
    test.WriteAsAnn();
    CHECK(test.TakeNotifications() == none);
    test.PassTime();
    CHECK(test.TakeNotifications() == one);
    CHECK(!test.world.server.notices.IsListening(test.bob.id));

    // As long as Bob does not read the message, he is notified of others every 30 seconds.
    test.WriteAsAnn();
    CHECK(test.TakeNotifications() == none);
    test.world.server.MoveClock(31);
    test.WriteAsAnn();
    CHECK(test.TakeNotifications() == one);

    const ReadConversationRequest read{GenConversationIDForSingle(test.ann.id, test.bob.id)};
    const struct {
        const char* description;
        std::function<void()> afterMessage;
        std::vector<std::string> expected;
    } cases[] = {
        {"the game is visible", [&] { test.PollAsBob(false); }, none},
        {"the game is hidden", [&] { test.PollAsBob(true); }, one},
        {"the phone has frozen the page", [&] { test.PassTime(); }, one},
        {"the player has read the message on another phone",
         [&] {
             test.bob.SendRequest(read);
             test.PollAsBob(true);
         },
         none},
    };
    for (const auto& [description, afterMessage, expected] : cases) {
        CAPTURE(description);
        test.bob.SendRequest(read);
        test.PollAsBob(false);
        test.WriteAsAnn();
        CHECK(test.TakeNotifications() == none);
        afterMessage();
        CHECK(test.TakeNotifications() == expected);
        test.PollAsBob(true);
        test.PassTime();
        CHECK(test.TakeNotifications() == none);
    }
}

TEST_CASE("notifications: players can mute those of their guild's chat") {
    FriendWithPhone test;
    test.PassTime();
    test.world.server.database.Execute(
        "INSERT INTO guild (id, name, leader, announce, avatar) VALUES (7, '星星', ?, '', '')",
        test.ann.id);
    for (TestPlayer* member : {&test.ann, &test.bob})
        member->EditRecord([](PlayerRecord& record) { record.guild.guildId = 7; });
    test.WriteAsAnn("7");
    CHECK(test.TakeNotifications() == std::vector<std::string>{"星星有新消息！ guild"});
    test.bob.SendRequest(SetGuildMuteRequest{true});
    test.WriteAsAnn("7");
    CHECK(test.TakeNotifications().empty());
}

TEST_CASE("notifications: friends whose game is closed can be invited if their phone shows them") {
    FriendWithPhone test;
    test.PassTime();
    test.ann.PollNotices();
    const std::string invite = std::to_string(test.ann.SendRequest(InviteCreateRequest{}).id);
    const SendCustomMessageRequest invitation{NoticeKey::invite, invite, "1", test.bob.id};
    test.world.server.pushSender.RemovePhones(test.bob.id);
    test.world.server.Commit();
    CHECK(test.ann.GetRefusal(invitation) == "FriendOffline");
    test.AddPhone();
    CHECK(test.ann.GetRefusal(invitation) == "");
    test.ann.SendRequest(PushRequest{test.bob.id});
    CHECK(test.TakeNotifications() ==
          std::vector{"ann: 一起玩吗？ " + std::to_string(test.ann.id) + " for ten minutes"});
    // Nobody can make a friend's phone ring all the time.
    for (int i = 0; i < 20; ++i) {
        test.ann.SendRequest(invitation);
        test.ann.SendRequest(PushRequest{test.bob.id});
    }
    CHECK(test.TakeNotifications().size() < 5);
    CHECK(test.bob.GetRefusal(InviteAcceptRequest{std::to_string(test.ann.id), 0, invite}) == "");
}

TEST_CASE(
    "notifications: players who wait in another app learn that a friend has joined the team") {
    FriendWithPhone test;
    test.PollAsBob(false);
    const std::string invite = std::to_string(test.bob.SendRequest(InviteCreateRequest{}).id);
    const std::string bob = std::to_string(test.bob.id);
    CHECK(test.ann.GetRefusal(InviteAcceptRequest{bob, 0, invite}) == "");
    CHECK(test.TakeNotifications().empty());
    test.PollAsBob(true);
    CHECK(test.TakeNotifications() ==
          std::vector<std::string>{"ann加入了小队！ team for ten minutes"});
}
