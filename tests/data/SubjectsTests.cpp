#include <doctest/doctest.h>

#include <vector>

#include "engine/core/Storage.h"
#include "game/data/Data.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/GSubjects.h"
#include "game/data/StructUser.h"
#include "tests/TestFolder.h"

TEST_CASE(
    "when a player's relationship to another one changes, the open screens are notified once") {
    struct Page : WeakRefTarget {
    } page;
    GSubjects subjects;
    std::vector<Relation::OptionalRelationship> notifications;
    subjects.relation.Get(5).Watch(
        page, [&](Relation::OptionalRelationship type) { notifications.push_back(type); });
    subjects.relation.Set(6, RelationshipType::FRIEND);
    subjects.relation.Set(5, RelationshipType::LIKEME);
    subjects.relation.Set(5, RelationshipType::LIKEME);
    CHECK(notifications ==
          std::vector<Relation::OptionalRelationship>{{}, RelationshipType::LIKEME});
    subjects.ResetWhenLeaveMainScene();
    CHECK(!subjects.relation.Get(6).Get());
}

TEST_CASE(
    "the chat's emoji panel, which replaces the phone's keyboard, keeps its height when the "
    "keyboard closes") {
    KeyboardHeight keyboard;
    keyboard.Set(300);
    keyboard.OnNativeKeyboardChanged(false, 0, 20);
    CHECK(keyboard.Value() == 300);
    keyboard.ClearManualHeight();
    keyboard.OnNativeKeyboardChanged(false, 0, 20);
    CHECK(keyboard.Value() == 0);
    keyboard.OnNativeKeyboardChanged(true, 250, 20);
    CHECK(keyboard.Value() == 230);
    keyboard.OnNativeKeyboardChanged(true, 15, 20);
    CHECK(keyboard.Value() == 0);
}

TEST_CASE("preferences are stored separately for each player, except the sound settings") {
    TestFolder folder;
    const Logger log;
    Storage storage(folder.path, log);
    Data data;
    const GPlayerPrefs prefs(storage, data);
    const auto signIn = [&](int userId) {
        data.me = std::make_shared<StructUser>();
        data.me->userId = userId;
    };
    signIn(7);
    prefs.unreadGuildApplicationCount.Set(3);
    prefs.musicOn.Set(false);
    signIn(8);
    CHECK(prefs.unreadGuildApplicationCount.Get() == 0);
    CHECK(!prefs.musicOn.Get());
    CHECK(prefs.sfxOn.Get());
    signIn(7);
    CHECK(prefs.unreadGuildApplicationCount.Get() == 3);
    CHECK(storage.GetInt("7:NewGuildApplyCountKey", 0) == 3);
}
