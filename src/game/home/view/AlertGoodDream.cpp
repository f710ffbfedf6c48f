#include "game/home/view/AlertGoodDream.h"

#include "engine/core/WallClock.h"
#include "game/data/Progress.h"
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
    int index;
    const char* more;
    void (Store::*showMore)();
    int (*ready)(const StructDream& dream);
    int (*steps)(const StructDream& dream);
};
const AlertGoodDream::Chest AlertGoodDream::chests[] = {
    {"lookChest", "goodDreamLookChest", GachaType::STARCHEST, winChestIndex, "获取更多装备",
     &Store::ScrollToTop, [](const StructDream& dream) { return dream.taskCount / winsForChest; },
     [](const StructDream& dream) { return dream.taskCount % winsForChest; }},
    {"gemChest", "goodDreamGemChest", GachaType::GEM, winGemChestIndex, "获取更多宝石",
     &Store::ScrollToBottom, [](const StructDream& dream) { return dream.gemChest; },
     [](const StructDream& dream) { return dream.gemCount % winsForChest; }},
};

void AlertGoodDream::Start() {
    Open(35);
    AddTitle("胜场奖励", 3.5f);
    Rect& rules = holder.AddChild("titleTip").Place(4, 4, 26.5f, 3);
    rules.Add<Image>("info56");
    OneClickRx(rules, [this] { ShowRules(); });
    float left = 4;
    for (const Chest& chest : chests) {
        AddChest(chest, left);
        AddMore(chest, left);
        left += 18;
    }
}

void AlertGoodDream::AddChest(const Chest& chest, float left) {
    Rect& half = holder.AddChild(chest.name).Place(17, 15, left, 9);
    Rect& picture = half.AddChild("image").Place(17, 11, 0, 0);
    picture.Add<Image>(chest.picture);
    Rect& badge = half.AddChild("badge").Place(4, 2.5f, 13.5f, -0.5f);
    auto& count = AddRedTag(badge);

    Rect& bar = half.AddChild("progressHolder").Place(15, 2, 1, 12.25f);
    bar.Add<Image>("", UiKit::gray).radius = bar.size.y / 2;
    auto& fill = bar.AddChild("progress").Place(15, 2, 0, 0).Add<Image>("", UiKit::yellowDeep);
    fill.radius = bar.size.y / 2;
    fill.fillMode = Image::FillMode::FromLeft;
    auto& steps = bar.AddChild("text")
                      .Place(15, 2, 0, 0)
                      .Add<Label>("", ui.Font(13, UiKit::title, Align::Centre, true));
    Rect& all = half.AddChild("getAll").Place(17, 4, 0, 11.75f);
    ui.Button(all, "全部领取", ButtonType::Yellow);

    app.Get<Data>().account.Watch(
        *this, &StructMe::dream,
        [=, &chest, &badge, &count, &bar, &fill, &steps, &all](const StructDream& dream) {
            const int ready = chest.ready(dream), gone = chest.steps(dream);
            badge.Show(ready > 0);
            all.Show(ready > 0);
            bar.Show(ready == 0);
            count.text = ready < 100 ? std::to_string(ready) : "99+";
            fill.fillAmount = float(gone) / winsForChest;
            steps.text = std::to_string(gone) + "/" + std::to_string(winsForChest);
        });
    const auto open = [this, &chest](bool isAll) {
        if (chest.ready(app.Get<Data>().account.Get().dream) == 0)
            return ToastPlayer(app, "胜场还没有集齐……");
        ShowGacha(app, chest.type, chest.index, isAll);
    };
    OneClickRx(picture, [open] { open(false); });
    OneClickRx(all, [open] { open(true); });
}

void AlertGoodDream::AddMore(const Chest& chest, float left) {
    Rect& more = holder.AddChild("more").Place(17, 5, left, 26);
    ui.Button(more, chest.more, ButtonType::BlueLight).style.color = UiKit::blue;
    OneClickRx(more, [this, &chest] {
        (app.Get<MainScene>().GoToStore().*chest.showMore)();
        Dismiss();
    });
}

void AlertGoodDream::ShowRules() {
    const bool hasCard = app.Get<Data>().me->HasSeasonCard(app.Get<WallClock>().Now());
    ShowAlert(app, WinChestRules(GetMyLevel(app), hasCard), "胜场奖励");
}
