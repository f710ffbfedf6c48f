#include <doctest/doctest.h>

#include "engine/core/Storage.h"
#include "engine/core/WorldTime.h"
#include "game/chat/ImClient.h"
#include "game/chat/view/ChatList.h"
#include "game/data/UserData.h"
#include "tests/TestFolder.h"
#include "tests/kit/GamePhone.h"

TEST_CASE("two writers may give their messages the same id") {
    const TestFolder folder;
    GamePhone phone;
    phone.app.Provide<Data>();
    phone.app.Provide<Storage>(folder.path, phone.app.log);
    phone.app.Provide<WorldTime>();
    phone.app.Provide<Web>(phone.app);
    phone.app.Provide<Api>(phone.app, "http://127.0.0.1:1");
    phone.app.Provide<ImClient>(phone.app);
    auto& list = phone.root.AddChild("list").Add<ChatList>();
    const auto add = [&](const char* sender, const char* text) {
        ChatMessage message{.clientMsgID = "1", .sendID = sender};
        message.status = MessageStatus::Sent;
        message.textElem = TextElem{text};
        list.Add(message);
    };
    add("7", "早");
    add("8", "晚安");
    add("7", "早安");  // heard once more
    REQUIRE(list.tableData.size() == 2);
    CHECK(list.tableData[0].message.textElem->content == "早安");
    CHECK(list.tableData[1].message.textElem->content == "晚安");
}
