#include "game/ranks/view/AlertPvpTreasuresEditor.h"

#include <algorithm>

#include "engine/screen/canvas/GridLayout.h"
#include "game/account/Account.h"
#include "game/account/MessageDisplay.h"
#include "game/account/requests/GuildWarRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/Data.h"
#include "game/data/StructUser.h"
#include "game/equipment/EquipmentChanges.h"
#include "game/ranks/view/PvpTreasuresList.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"

void AlertPvpTreasuresEditor::SetInitialTreasures(EditMode newMode,
                                                  std::vector<TreasureMeta> saved) {
    mode = newMode;
    savedPvpTreasures = std::move(saved);
    const auto& me = app.Get<Data>().me;
    const auto duelTreasures = me ? me->pvpEnhanceTreasures.Get() : std::vector<TreasureMeta>();
    if (mode == EditMode::Pvp) savedPvpTreasures = duelTreasures;
    treasures.selected.Set(savedPvpTreasures.empty() ? duelTreasures : savedPvpTreasures);
}

void AlertPvpTreasuresEditor::Start() {
    Open(70);
    // The list covers the upper part of the card. This is the colour of the part with the buttons.
    card.color = UiKit::page;
    Rect& list = holder.AddChild("treasuresListView").Place(43, 48.75f, 0, 0);
    list.Add<Image>("topCorner").ninePatchCornerSize = ui.Dp(1.5f);
    list.Add<PvpTreasuresList>(treasures).UpdateContents();
    holder.AddChild("dividerLine")
        .setTransform(ui.Dp(43), ui.lineHeight, 0, ui.Dp(48.75f))
        .Add<Image>("", UiKit::gray);
    AddSelectedTreasuresRow();
    AddButton("好", 61).onClick = [this] { app.loop.Run(*this, ConfirmTreasures()); };
}

void AlertPvpTreasuresEditor::AddSelectedTreasuresRow() {
    auto& title = holder.AddChild("treasuresSelectedTitle")
                      .Place(25, 4, 3, 49.5f)
                      .Add<Label>("", ui.Font(15, UiKit::title, Align::Left, true));
    for (int i = 0; i < int(PvpTreasures::MaxPvpTreasureCount); ++i)
        holder.AddChild("place").Place(5, 5, 3 + 5.5f * float(i), 54).Add<Image>("cornerLine");
    Rect& row = holder.AddChild("treasuresSelectedGridLayout").Place(43, 5, 3, 54);
    row.Add<GridLayout>(7, glm::vec2(ui.Dp(5)), glm::vec2(ui.Dp(0.5f), 0));
    treasures.selected.Watch(*this, [&](const auto&) { UpdateSelectedTreasuresRow(row, title); });
}

void AlertPvpTreasuresEditor::UpdateSelectedTreasuresRow(Rect& row, Label& title) {
    auto sorted = treasures.selected.Get();
    std::ranges::sort(sorted, {}, &TreasureMeta::id);
    title.text = "首领强化 (" + std::to_string(sorted.size()) + " / 7)";
    for (const auto& cell : row.object.Children()) {
        cell->SetActive(false);
        cell->Destroy();
    }
    for (const TreasureMeta& treasure : sorted) {
        Rect& cell = row.AddChild("Cell").Place(5, 5, 0, 0);
        ShowItemCell(cell, treasure.icon, treasure.tag2);
        OneClickRx(cell, [this, treasure] { ShowTreasureDetail(app, treasures, treasure); });
        Rect& remove = cell.AddChild("remove");
        remove.setTransform(ui.Dp(2), ui.Dp(2), -ui.Dp(0.5f), true, -ui.Dp(0.5f), false);
        remove.Add<Image>("deleteImage");
        OneClickRx(remove, [this, treasure] { treasures.Unselect(treasure); });
    }
}

bool AlertPvpTreasuresEditor::HasUnchangedTreasures() const {
    return savedPvpTreasures.size() == treasures.selected.Get().size() &&
           std::ranges::all_of(savedPvpTreasures, [&](const auto& treasure) {
               return treasures.IsSelected(treasure);
           });
}

Task<Response<>> AlertPvpTreasuresEditor::SavePvpTreasures(
    const std::vector<TreasureMeta>& chosen) {
    if (mode == EditMode::Pvp) {
        UpdateEnhanceTreasuresRequest request;
        for (const TreasureMeta& treasure : chosen)
            request.treasures.push_back({treasure.id, treasure.tag2});
        return app.Get<Account>().Execute(request);
    }
    UpdateGuildWarTreasureRequest request;
    for (const TreasureMeta& treasure : chosen) request.treasure.push_back(treasure.id);
    return app.Get<Api>().Call(request);
}

Task<> AlertPvpTreasuresEditor::ConfirmTreasures() {
    const std::vector<TreasureMeta> chosen = treasures.selected.Get();
    if (chosen.size() < PvpTreasures::MaxPvpTreasureCount)
        co_return ToastPlayer(app, "需要携带 7 个强化……");
    if (HasUnchangedTreasures()) co_return Dismiss();

    const auto response = co_await WithLoadingOverlay(app, SavePvpTreasures(chosen));
    if (!response) co_return ToastPlayer(app, "更换强化遇到了一些问题……");
    ToastPlayer(app, "强化更新好了！");
    Dismiss();
}
