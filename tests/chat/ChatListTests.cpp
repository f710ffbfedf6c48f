#include <doctest/doctest.h>

#include "engine/core/Storage.h"
#include "engine/core/WorldTime.h"
#include "game/chat/ImClient.h"
#include "game/chat/view/ChatList.h"
#include "game/data/UserData.h"
#include "tests/TestFolder.h"
#include "tests/kit/GamePhone.h"

namespace {

struct Talk {
    Talk() {
        phone.app.Provide<Data>();
        phone.app.Provide<Storage>(folder.path, phone.app.log);
        phone.app.Provide<WorldTime>();
        phone.app.Provide<Web>(phone.app);
        phone.app.Provide<Api>(phone.app, "http://127.0.0.1:1");
        phone.app.Provide<ImClient>(phone.app);
        list = &phone.root.AddChild("list").Place(47, 80, 0, 0).Add<ChatList>();
    }
    void Add(const char* id, const char* sender, const char* text, const char* guild = "") {
        ChatMessage message{.clientMsgID = id, .sendID = sender};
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

TEST_CASE("two writers may give their messages the same id") {
    Talk talk;
    talk.Add("1", "7", "早");
    talk.Add("1", "8", "晚安");
    talk.Add("1", "7", "早安");  // heard once more
    const auto& rows = talk.list->tableData;
    REQUIRE(rows.size() == 2);
    CHECK(rows[0].message.textElem->content == "早安");
    CHECK(rows[1].message.textElem->content == "晚安");
}

TEST_CASE("who writes in a guild is named above each text, the newest too") {
    Talk talk;
    for (const char* id : {"1", "2", "3"}) {
        talk.Add(id, "7", "早", "5");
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
