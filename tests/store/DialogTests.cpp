#include <ranges>

#include "engine/core/Settings.h"
#include "engine/core/Storage.h"
#include "engine/core/WorldTime.h"
#include "engine/screen/canvas/TableView.h"
#include "engine/screen/sound/Audio.h"
#include "game/account/Account.h"
#include "game/account/RemoteImageLoader.h"
#include "game/account/requests/RankedRequests.h"
#include "game/kit/view/AlertLegendWishSelector.h"
#include "game/kit/view/NetImage.h"
#include "game/ranks/view/AlertPvpTreasuresEditor.h"
#include "game/store/view/Alert4SevenDays.h"
#include "tests/kit/GamePhone.h"
#include "tests/server/World.h"

namespace {

// A phone with its screen, and the game server on which it plays.
struct Shop : GamePhone {
    Shop() {
        storage.SetString("token", ann.token);
        storage.SetString("userId", std::to_string(ann.id));
        Enter();
    }

    // Frames pass on both sides until it is so.
    void WaitFor(const std::function<bool()>& isSo) {
        for (int frame = 0; frame < 100'000 && !isSo(); ++frame) {
            app.Frame();
            world.server.Poll();
        }
        REQUIRE(isSo());
    }
    void Enter() {
        Task<Outcome<>> asked = app.Get<Api>().InfoMe();
        WaitFor([&] { return asked.Done(); });
        REQUIRE(data.me);
    }
    const Rect& Part(std::string_view dialog, std::string_view path) {
        const Object* part = root.object.Child(dialog);
        for (const auto name : std::views::split(path, '/'))
            if (part) part = part->Child(std::string_view(name.begin(), name.end()));
        REQUIRE(part);
        return *part->Find<Rect>();
    }
    bool Says(std::string_view words) const {
        const Object* toast = root.object.Child("Toast");
        return toast && toast->Child("text")->Find<Label>()->text == words;
    }

    World world;
    TestPlayer ann{world, "ann"};
    Data& data = app.Provide<Data>(ModeType::REMOTECLIENT);
    Storage& storage = app.Provide<Storage>(world.folder.path / "phone", app.log);
    const Tables& tables = app.Provide<Tables>(ShippedTables());
    WorldTime& time = app.Provide<WorldTime>();
    Web& web = app.Provide<Web>(app);
    Api& api = app.Provide<Api>(app, "http://127.0.0.1:" + std::to_string(world.server.Port()));
    Account& account = app.Provide<Account>(app);
    Audio& audio = app.Provide<Audio>(app.Provide<Mixer>(), app.Get<AssetGroups>());
};

}  // namespace

TEST_CASE("which gift of the first week is ready") {
    const struct {
        StructSevenDays gifts;
        const char* states;  // by day: locked, tomorrow, wins missing, ready, taken
    } cases[] = {
        {{}, "LLLLLLL"},
        {{.ongoing = true, .days = 1, .battleCount = 6}, "WLLLLLL"},
        {{.ongoing = true, .days = 3, .battleCount = 7}, "TTRLLLL"},
        {{.ongoing = true, .days = 3, .battleCount = 9, .hasReceived = true}, "TTTMLLL"},
        {{.ongoing = true, .days = 7, .battleCount = 7, .hasReceived = true}, "TTTTTTT"},
    };
    for (const auto& [gifts, states] : cases) {
        std::string found;
        for (const SevenGiftItem& gift : SevenGifts(gifts)) found += "LMWRT"[int(gift.state)];
        CHECK(found == states);
    }
}

TEST_CASE_FIXTURE(Shop, "a tap takes the day's gift, and a refusal leaves it there") {
    const auto begin = [&](int day) {
        ann.Edit([=](PlayerRecord& record) {
            record.me.sevenDays = {.ongoing = true, .days = day, .battleCount = 7};
        });
        Enter();
    };
    const auto tap = [&](int day) {
        const auto& gifts = Part("Alert4SevenDays", "holder/content").object.Children();
        Tap(*gifts[day - 1]->Find<Rect>());
    };
    begin(3);
    Open<Alert4SevenDays>(app, "Alert4SevenDays");
    Play(20);
    tap(4);
    CHECK(Says("还没有解锁……"));
    tap(3);
    WaitFor([&] { return data.sevenDaysGift.Get().hasReceived; });
    CHECK(ann.Me().sevenDays.hasReceived);
    root.object.Child("Gacha")->Destroy();  // where the chest opens

    begin(7);
    tap(7);
    WaitFor([&] { return root.object.Child("Alert"); });
    Play(20);
    CHECK(data.dream.Get().moonChest0 == 20);
    CHECK(ann.Me().dream.moonChest0 == 20);
    Tap(Part("Alert", "holder/button"));  // to the store
    CHECK(!root.object.Child("Alert4SevenDays"));

    begin(2);
    ann.Edit([](PlayerRecord& record) { record.me.sevenDays.hasReceived = true; });
    Open<Alert4SevenDays>(app, "Alert4SevenDays");
    Play(200);
    tap(2);
    WaitFor([&] { return Says("领取失败，网络连接坏了……"); });
    CHECK(!data.sevenDaysGift.Get().hasReceived);
}

TEST_CASE_FIXTURE(Shop, "seven treasures go to the game server, for each boss a set of its own") {
    using EditMode = AlertPvpTreasuresEditor::EditMode;
    const auto open = [&](EditMode mode) {
        Open<AlertPvpTreasuresEditor>(app, "AlertPvpTreasuresEditor").Setup(mode);
        Play(20);
    };
    const auto confirm = [&] { Tap(Part("AlertPvpTreasuresEditor", "holder/button")); };
    open(EditMode::Pvp);
    const auto& list =
        *Part("AlertPvpTreasuresEditor", "holder/treasuresListView").object.Find<TableViewBase>();
    const auto carry = [&](int family, int tier) {
        const Object& row = (*std::next(list.cells.begin(), family))->object;
        Tap(*row.Child("tiles")->Children()[tier]->Child("checkbox")->Find<Rect>());
    };
    for (int tier = 0; tier < 4; ++tier) carry(0, tier);
    for (int tier = 0; tier < 2; ++tier) carry(1, tier);
    confirm();
    CHECK(Says("需要携带 7 个强化……"));
    carry(1, 2);
    confirm();
    WaitFor([&] { return !root.object.Child("AlertPvpTreasuresEditor"); });
    CHECK(data.me->pvpEnhanceTreasures.Get().size() == 7);
    CHECK(ann.Me().pvpEnhanceTreasures.size() == 7);

    open(EditMode::GuildWar);  // starts with the same, but nothing is saved there yet
    confirm();
    WaitFor([&] { return !root.object.Child("AlertPvpTreasuresEditor"); });
    CHECK(ann.Get(GetGuildWarTreasureRequest{}).treasures.size() == 7);
}

TEST_CASE_FIXTURE(Shop, "a wish reaches the game server") {
    Open<AlertLegendWishSelector>(app, "AlertLegendWishSelector");
    Play(20);
    const auto& list =
        *Part("AlertLegendWishSelector", "holder/legendSuitTVC").object.Find<TableViewBase>();
    Tap(*(*std::next(list.cells.begin(), 1))
             ->object.Child("holder")
             ->Child("checkbox")
             ->Find<Rect>());
    Tap(Part("AlertLegendWishSelector", "holder/button"));
    WaitFor([&] { return Says("心愿已更新"); });
    CHECK(data.dream.Get().wishSuitId == 2);
    CHECK(ann.Me().dream.wishSuitId == 2);
}

TEST_CASE_FIXTURE(Shop, "a photo that is not there leaves the empty frame and a line in the log") {
    app.Provide<Cos>(app, api.host);
    app.Provide<RemoteImageLoader>(app, world.folder.path / "photos", DecodePhoto);
    std::string logged;
    app.log.write = [&](std::string_view line) { logged += line; };
    auto& photo = root.AddChild("photo").Add<Image>();
    LoadUrlAndInto(photo, "7_1", ImageType::s256Square);
    WaitFor([&] { return logged.find("7_1") != logged.npos; });
    CHECK(photo.picture == "empty");
}
