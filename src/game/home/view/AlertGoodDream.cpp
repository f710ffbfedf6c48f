#include "game/home/view/AlertGoodDream.h"

#include "engine/core/WallClock.h"
#include "game/account/MessageDisplay.h"
#include "game/data/MyAccount.h"
#include "game/data/Progress.h"
#include "game/data/StructUser.h"
#include "game/home/view/MainScene.h"
#include "game/store/ChestRules.h"
#include "game/store/view/Gacha.h"
#include "game/store/view/Store.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/RedTag.h"

struct AlertGoodDream::Chest {
    const char *name, *picture;
    GachaType type;
    int index;  // which chest of this type
    const char* moreChestsButtonText;
    void (Store::*showMore)();  // scrolls the store to more equipment or to more gems
    int (*countReadyChests)(const StructDream& dream);
    int (*countWinsTowardsChest)(const StructDream& dream);
};
const AlertGoodDream::Chest AlertGoodDream::chests[] = {
    {"lookChest", "goodDreamLookChest", GachaType::STARCHEST, winChestIndex, "获取更多装备",
     &Store::ScrollToTop, [](const StructDream& dream) { return dream.taskCount / winsPerChest; },
     [](const StructDream& dream) { return dream.taskCount % winsPerChest; }},
    {"gemChest", "goodDreamGemChest", GachaType::GEM, winGemChestIndex, "获取更多宝石",
     &Store::ScrollToBottom, [](const StructDream& dream) { return dream.gemChest; },
     [](const StructDream& dream) { return dream.gemCount % winsPerChest; }},
};

void AlertGoodDream::Start() {
    Open(35);
    AddTitle("胜场奖励", 3.5f);
    Rect& rules = holder.AddChild("titleTip").Place(4, 4, 26.5f, 3);
    rules.Add<Image>("info56");
    OneClickRx(rules, [this] { ShowChestRules(); });
    float left = 4;
    for (const Chest& chest : chests) {
        AddChest(chest, left);
        AddMoreChestsButton(chest, left);
        left += 18;
    }
}

void AlertGoodDream::AddChest(const Chest& chest, float left) {
    Rect& column = holder.AddChild(chest.name).Place(17, 15, left, 9);
    Rect& picture = column.AddChild("image").Place(17, 11, 0, 0);
    picture.Add<Image>(chest.picture);
    Rect& badge = column.AddChild("badge").Place(4, 2.5f, 13.5f, -0.5f);
    auto& count = AddRedTag(badge);

    Rect& bar = column.AddChild("progressHolder").Place(15, 2, 1, 12.25f);
    bar.Add<Image>("", UiKit::gray).cornerRadius = bar.size.y / 2;
    auto& fill = bar.AddChild("progress").Place(15, 2, 0, 0).Add<Image>("", UiKit::yellowDeep);
    fill.cornerRadius = bar.size.y / 2;
    fill.fillMode = Image::FillMode::FromLeft;
    auto& steps = bar.AddChild("text")
                      .Place(15, 2, 0, 0)
                      .Add<Label>("", ui.Font(13, UiKit::title, Align::Centre, true));
    Rect& all = column.AddChild("getAll").Place(17, 4, 0, 11.75f);
    ui.Button(all, "全部领取", ButtonType::Yellow);

    app.Get<Data>().account.Watch(
        *this, &StructMe::dream,
        [=, &chest, &badge, &count, &bar, &fill, &steps, &all](const StructDream& dream) {
            const int ready = chest.countReadyChests(dream),
                      progress = chest.countWinsTowardsChest(dream);
            badge.SetVisible(ready > 0);
            all.SetVisible(ready > 0);
            bar.SetVisible(ready == 0);
            count.text = ready < 100 ? std::to_string(ready) : "99+";
            fill.fillAmount = float(progress) / winsPerChest;
            steps.text = std::to_string(progress) + "/" + std::to_string(winsPerChest);
        });
    const auto open = [this, &chest](bool isAll) {
        if (chest.countReadyChests(app.Get<Data>().account.Get().dream) == 0)
            return ToastPlayer(app, "胜场还没有集齐……");
        ShowGacha(app, chest.type, chest.index, isAll);
    };
    OneClickRx(picture, [open] { open(false); });
    OneClickRx(all, [open] { open(true); });
}

void AlertGoodDream::AddMoreChestsButton(const Chest& chest, float left) {
    Rect& more = holder.AddChild("more").Place(17, 5, left, 26);
    ui.Button(more, chest.moreChestsButtonText, ButtonType::BlueLight);
    OneClickRx(more, [this, &chest] {
        (app.Get<MainScene>().GoToStore().*chest.showMore)();
        Dismiss();
    });
}

void AlertGoodDream::ShowChestRules() {
    const bool hasCard = app.Get<Data>().me->HasSeasonCard(app.Get<WallClock>().Now());
    ShowAlert(app, GetWinChestRulesText(GetMyLevel(app), hasCard), "胜场奖励");
}
