#include <doctest/doctest.h>

#include "engine/core/Storage.h"
#include "engine/core/WallClock.h"
#include "engine/records/Json.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Touch.h"
#include "game/chat/ImClient.h"
#include "game/chat/view/ChatList.h"
#include "game/chat/view/Messages.h"
#include "game/data/Data.h"
#include "game/data/GameDay.h"
#include "game/data/StructUser.h"
#include "game/data/UserData.h"
#include "tests/TestFolder.h"
#include "tests/ui/GamePhone.h"

namespace {

struct ChatListFixture {
    ChatListFixture() {
        phone.app.Provide<Data>();
        phone.app.Provide<Storage>(folder.path, phone.app.log);
        phone.app.Provide<WallClock>();
        phone.app.Provide<Web>(phone.app);
        phone.app.Provide<Api>(phone.app, "http://127.0.0.1:1");
        phone.app.Provide<ImClient>(phone.app);
        list = &phone.root.AddChild("list").Place(47, 80, 0, 0).Add<ChatList>();
    }
    void AddMessage(int seq, const char* id, const char* sender, const char* text,
                    const char* guild = "") {
        ChatMessage message{.clientMsgID = id, .sendID = sender, .seq = seq};
        message.status = MessageStatus::Sent;
        message.senderNickname = "云间";
        message.groupID = guild;
        message.textElem = TextElem{text};
        list->AddMessage(message);
    }

    const TestFolder folder;
    GamePhone phone;
    ChatList* list;
};

}  // namespace

TEST_CASE("messages with the same ID from different senders are both shown") {
    ChatListFixture chat;
    chat.AddMessage(1, "1", "7", "早");
    chat.AddMessage(2, "1", "8", "晚安");
    chat.AddMessage(1, "1", "7", "早安");  // the phone receives the same message again
    const auto& rows = chat.list->tableData;
    REQUIRE(rows.size() == 2);
    CHECK(rows[0].message.textElem->content == "早安");
    CHECK(rows[1].message.textElem->content == "晚安");
}

TEST_CASE("chat messages have the same order on all phones, and unsent ones keep their position") {
    ChatListFixture chat;
    chat.phone.app.Get<Data>().me = std::make_shared<StructUser>();
    chat.phone.app.Get<Data>().me->userId = 7;
    auto& im = chat.phone.app.Get<ImClient>();
    chat.list->conversationId = "si_7_8";
    const auto shownTexts = [&] {
        std::string texts;
        for (const ChatRow& row : chat.list->tableData) texts += row.message.textElem->content;
        return texts;
    };
    const auto queueText = [&](const char* text) {
        ChatMessage message = im.CreateMessage("8", "");
        message.textElem = TextElem{text};
        message.seq = chat.list->GetNewestSequenceNumber();
        im.QueueMessage(message);
        chat.list->ShowUnsentMessages();
        return message;
    };
    chat.AddMessage(5, "a", "8", "五");
    ChatMessage firstMessage = queueText("问");
    im.MarkMessageFailed(queueText("坏"));
    chat.AddMessage(7, "b", "8", "七");
    CHECK(shownTexts() == "五问坏七");
    firstMessage.seq = 6;
    firstMessage.status = MessageStatus::Sent;
    im.MarkMessageSent(firstMessage);
    chat.list->AddMessage(firstMessage);
    CHECK(shownTexts() == "五问坏七");
    chat.AddMessage(4, "c", "8", "四");  // the phone receives an earlier message late
    CHECK(shownTexts() == "四五问坏七");

    // The chat is opened again. The newest page of its history starts after the failed text.
    chat.list->tableData.clear();
    const auto makePage = [](int seq, const char* text, bool isEnd) {
        ChatMessage message{.clientMsgID = text, .sendID = "8", .seq = seq};
        message.status = MessageStatus::Sent;
        message.textElem = TextElem{text};
        return HistoryPage{{message}, seq, isEnd};
    };
    chat.list->AddMessagePage(makePage(7, "七", false), true);
    CHECK(shownTexts() == "七");
    // An old message is only shown with its page of the history.
    chat.AddMessage(2, "d", "7", "二");
    CHECK(shownTexts() == "七");
    chat.list->AddMessagePage(makePage(6, "问", true), false);
    CHECK(shownTexts() == "问坏七");
}

TEST_CASE("messages before the player's own latest message count as read") {
    ChatListFixture chat;
    chat.phone.app.Get<Data>().me = std::make_shared<StructUser>();
    chat.phone.app.Get<Data>().me->userId = 7;
    chat.AddMessage(31, "1", "7", "早");
    // No message counts as read before the history is loaded, because unread ones may be missing.
    CHECK(chat.list->GetNewestReceivedSequenceNumber() == 0);
    chat.list->AddMessagePage({{{.clientMsgID = "2", .sendID = "7", .seq = 30}}, 30}, true);
    CHECK(chat.list->GetNewestReceivedSequenceNumber() == 30);
    chat.AddMessage(32, "3", "8", "晚安");
    CHECK(chat.list->GetNewestReceivedSequenceNumber() == 32);
}

TEST_CASE("an empty chat shows a greeting only after its history was loaded") {
    ChatListFixture chat;
    const Object& greeting = *chat.list->object.Child("greeting");
    chat.list->ShowUnsentMessages();
    CHECK(!greeting.IsSelfActive());
    chat.list->AddMessagePage({.isEnd = true}, true);
    CHECK(greeting.IsSelfActive());
}

TEST_CASE("each message in a guild's chat shows the name of its sender") {
    ChatListFixture chat;
    for (const char* id : {"1", "2", "3"}) {
        chat.AddMessage(1, id, "7", "早", "5");
        chat.phone.Play(1);
    }
    int nameCount = 0;
    const std::function<void(Object&)> countNames = [&](Object& object) {
        if (const auto* label = object.Find<Label>()) nameCount += label->text == "云间";
        for (const auto& child : object.Children()) countNames(*child);
    };
    countNames(chat.list->object);
    CHECK(nameCount == 3);
}

TEST_CASE("the times in the list of chats get a date at midnight") {
    ChatListFixture chat;
    const App& app = chat.phone.app;
    auto& clock = app.Get<WallClock>();
    const std::int64_t midnight = TimeStampToStartOfDay(clock.Now()) + 18 * 3600;
    clock.SyncToServerTime(midnight - 60);
    app.Get<Data>().me = std::make_shared<StructUser>();
    app.Get<Data>().me->userId = 7;
    const Conversation conversation{.conversationID = "si_7_8",
                                    .latestMsgSendTime = (midnight - 120) * 1000};
    app.Get<Storage>().SetString("Conversations:7", records::ToJson(std::vector{conversation}));
    const auto& list = chat.phone.root.AddChild("chats").Place(43, 80, 0, 0).Add<Messages>();
    const auto getShownTime = [&] {
        chat.phone.Play(1);
        return list.cells.front()->object.Child("time")->Find<Label>()->text;
    };
    CHECK(getShownTime() == "23:58");
    clock.SyncToServerTime(midnight + 60);
    CHECK(getShownTime() != "23:58");
}
