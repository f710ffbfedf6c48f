#include "game/profile/view/ProfileEarthPvpHolder.h"

#include "game/data/RichText.h"
#include "game/data/StructUser.h"
#include "game/ranks/PvpService.h"
#include "game/ranks/view/AlertPvpRecords.h"
#include "game/ranks/view/AlertPvpTreasuresEditor.h"
#include "game/ranks/view/PvpTreasuresList.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/Badge.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"

static void ExplainBossCopyOfPlayer(App& app) {
    auto& alert = ShowAlert(app,
                            "有概率化身首领\n自动入侵其他玩家的梦境\n"
                            "成功将获得 <sprite name=\"star\"> 星尘和 <sprite name=\"medal\"> "
                            "经验奖励\n\n你还会以首领形态出现在排位赛中\n成功将获得 " +
                                AttributeIcon(TextIcon::Points) +
                                " 积分和 <sprite name=\"medal\"> 经验奖励\n"
                                "失败可向挑战者发起反击\n\n可在个人主页搭配首领强化",
                            "首领形态");
    alert.stringImage = "pvpBoss";
    alert.quality = 4;
}

ProfileEarthPvpHolder::ProfileEarthPvpHolder(Object& object, std::shared_ptr<StructUser> shownUser,
                                             bool isOwnProfile)
    : Component(object),
      ui(app.Get<UiKit>()),
      user(std::move(shownUser)),
      treasuresHolder(GetOrAddRect(object)
                          .AddChild("enhanceTreasureHolder")
                          .Place(43, 11, 0, isOwnProfile ? 11 : 7)) {
    Rect& tip = GetOrAddRect(object).AddChild("titleTip").Place(4, 4, 11.5f, 2.5f);
    tip.Add<Image>("info56");
    OnTap(tip, [this] { ExplainBossCopyOfPlayer(app); });
    treasuresHolder.AddChild("title")
        .Place(32, 4, 4, 0)
        .Add<Label>("首领强化", ui.Font(15, UiKit::black));
    if (isOwnProfile) {
        AddFightRecords();
        treasuresHolder.AddChild("edit").Place(4, 4, 37, 4).Add<Image>("edit");
        OnTap(treasuresHolder, [this] {
            Open<AlertPvpTreasuresEditor>(app, "AlertPvpTreasuresEditor")
                .SetInitialTreasures(AlertPvpTreasuresEditor::EditMode::Pvp);
        });
    }
    user->pvpEnhanceTreasures.Watch(*this,
                                    [this](const auto& treasures) { ShowTreasures(treasures); });
}

void ProfileEarthPvpHolder::AddFightRecords() {
    Rect& row = GetOrAddRect(object).AddChild("recordHolder").Place(43, 5, 0, 6);
    row.AddChild("title").Place(32, 5, 4, 0).Add<Label>("首领战绩", ui.Font(15, UiKit::black));
    row.AddChild("arrow").Place(4, 4, 37, 0.5f).Add<Image>("arrow");
    auto& badge = row.AddChild("badge").Add<Badge>();
    badge.object.Find<Rect>()->Place(3, 2, 33.5f, 1.5f);
    app.Get<PvpService>().rxPvpRecordsUnreadCount.Watch(badge,
                                                        [&badge](int count) { badge.Set(count); });
    OnTap(row, [this] { OpenPvpRecords(app); });
}

void ProfileEarthPvpHolder::ShowTreasures(std::vector<TreasureMeta> treasures) {
    std::ranges::sort(treasures, {}, &TreasureMeta::id);
    if (Object* oldTreasures = treasuresHolder.object.Child("treasures")) oldTreasures->Destroy();
    Rect& row = treasuresHolder.AddChild("treasures").Place(32, 4, 4, 4.5f);
    if (treasures.empty()) row.Add<Label>("还没搭配", ui.Font(13, UiKit::faded));
    for (float left = 0; const TreasureMeta& treasure : treasures) {
        Rect& cell = row.AddChild("EnhanceTreasureCell").Place(4, 4, left, 0);
        ShowItemCell(cell, treasure.icon, treasure.tag2);
        OnTap(cell, [this, treasure] { ShowTreasure(app, treasure); });
        left += 4.3f;
    }
}
