#include "game/ranks/view/AlertPvpRecords.h"

void AlertPvpRecords::Start() {
    isSilent = true;
    if (pvpRecords.empty()) {
        Open(32);
        Rect& tip = holder.AddChild("emptyImageTip").Place(15, 11, 14, 7.5f);
        tip.AddChild("boss").Place(11, 11, 2, 0).Add<Image>("pvpBoss");
        holder.AddChild("emptyTextTip")
            .Place(43, 4, 0, 20.5f)
            .Add<Label>("还没有首领战绩", ui.Font(15, UiKit::black, Align::Centre));
        return;
    }
    card.color = UiKit::page;
    Open(68);
    auto& list = holder.AddChild("recordsHolder").Place(43, 68, 0, 0).Add<PvpRecordsList>();
    list.padding = {ui.Dp(1), ui.Dp(2)};
    list.tableData = pvpRecords;
    list.OnUserTap = OnUserTap;
    list.OnRevenge = OnRevenge;
    list.UpdateContents();
}
