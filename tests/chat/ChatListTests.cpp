#include <doctest/doctest.h>

#include "engine/core/Storage.h"
#include "engine/core/WallClock.h"
#include "game/chat/ImClient.h"
#include "game/chat/view/ChatList.h"
#include "game/data/UserData.h"
#include "tests/TestFolder.h"
#include "tests/ui/GamePhone.h"

namespace {

struct Talk {
    Talk() {
        phone.app.Provide<Data>();
        phone.app.Provide<Storage>(folder.path, phone.app.log);
        phone.app.Provide<WallClock>();
        phone.app.Provide<Web>(phone.app);
        phone.app.Provide<Api>(phone.app, "http://127.0.0.1:1");
        phone.app.Provide<ImClient>(phone.app);
        list = &phone.root.AddChild("list").Place(47, 80, 0, 0).Add<ChatList>();
    }
    void Add(int seq, const char* id, const char* sender, const char* text,
             const char* guild = "") {
        ChatMessage message{.clientMsgID = id, .sendID = sender, .seq = seq};
        message.status = MessageStatus::Sent;
        message.senderNickname = "云间";
        message.groupID = guild;
        message.textElem = TextElem{text};
        list->Add(message);
    }

    const TestFolder folder;
    GamePhone phone;
    ChatList* list;
};

}  // namespace

TEST_CASE("messages with the same ID from different senders are both shown") {
    Talk talk;
    talk.Add(1, "1", "7", "早");
    talk.Add(2, "1", "8", "晚安");
    talk.Add(1, "1", "7", "早安");  // received again
    const auto& rows = talk.list->tableData;
    REQUIRE(rows.size() == 2);
    CHECK(rows[0].message.textElem->content == "早安");
    CHECK(rows[1].message.textElem->content == "晚安");
}

TEST_CASE("messages have the same order on all phones, and failed ones keep their position") {
    Talk talk;
    talk.phone.app.Get<Data>().me = std::make_shared<StructUser>();
    talk.phone.app.Get<Data>().me->userId = 7;
    auto& im = talk.phone.app.Get<ImClient>();
    talk.list->conversationId = "si_7_8";
    const auto shown = [&] {
        std::string texts;
        for (const ChatRow& row : talk.list->tableData) texts += row.message.textElem->content;
        return texts;
    };
    const auto write = [&](const char* text) {
        ChatMessage message = im.CreateMessage("8", "");
        message.textElem = TextElem{text};
        message.seq = talk.list->LastSeq();
        im.QueueMessage(message);
        talk.list->ShowUnsent();
        return message;
    };
    talk.Add(5, "a", "8", "五");
    ChatMessage question = write("问");
    im.MarkFailed(write("坏"));
    talk.Add(7, "b", "8", "七");
    CHECK(shown() == "五问坏七");
    question.seq = 6;
    question.status = MessageStatus::Sent;
    im.MarkSent(question);
    talk.list->Add(question);
    CHECK(shown() == "五问坏七");
    talk.Add(4, "c", "8", "四");  // received late
    CHECK(shown() == "四五问坏七");

    // The chat is opened again. The newest page of its history starts after the failed text.
    talk.list->tableData.clear();
    const auto page = [](int seq, const char* text, bool isEnd) {
        ChatMessage message{.clientMsgID = text, .sendID = "8", .seq = seq};
        message.status = MessageStatus::Sent;
        message.textElem = TextElem{text};
        return HistoryPage{{message}, seq, isEnd};
    };
    talk.list->AddPage(page(7, "七", false), true);
    CHECK(shown() == "七");
    talk.Add(2, "d", "7", "二");  // an old message is only shown with its page of the history
    CHECK(shown() == "七");
    talk.list->AddPage(page(6, "问", true), false);
    CHECK(shown() == "问坏七");
}

TEST_CASE("messages before the player's own latest message count as read") {
    Talk talk;
    talk.phone.app.Get<Data>().me = std::make_shared<StructUser>();
    talk.phone.app.Get<Data>().me->userId = 7;
    talk.Add(31, "1", "7", "早");
    CHECK(talk.list->LastReadSeq() == 0);  // earlier messages of others may be missing
    talk.list->AddPage({{{.clientMsgID = "2", .sendID = "7", .seq = 30}}, 30}, true);
    CHECK(talk.list->LastReadSeq() == 30);
    talk.Add(32, "3", "8", "晚安");
    CHECK(talk.list->LastReadSeq() == 32);
}

TEST_CASE("an empty chat shows a greeting only after its history was loaded") {
    Talk talk;
    const Object& greeting = *talk.list->object.Child("greeting");
    talk.list->ShowUnsent();
    CHECK(!greeting.IsSelfActive());
    talk.list->AddPage({.isEnd = true}, true);
    CHECK(greeting.IsSelfActive());
}

TEST_CASE("each message in a guild's chat shows the name of its sender") {
    Talk talk;
    for (const char* id : {"1", "2", "3"}) {
        talk.Add(1, id, "7", "早", "5");
        talk.phone.Play(1);
    }
    int named = 0;
    const std::function<void(Object&)> look = [&](Object& object) {
        if (const auto* label = object.Find<Label>()) named += label->text == "云间";
        for (const auto& child : object.Children()) look(*child);
    };
    look(talk.list->object);
    CHECK(named == 3);
}
