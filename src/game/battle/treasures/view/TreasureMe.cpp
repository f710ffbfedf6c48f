#include "game/battle/treasures/view/TreasureMe.h"

#include "game/battle/treasures/view/TreasureCard.h"
#include "game/data/Tables.h"
#include "game/ui/view/PlaySFX.h"

namespace {

class OwnedTreasureCell final : public TableViewCell<const TreasureMeta*> {
public:
    using TableViewCell::TableViewCell;

    void UpdateContent(const TreasureMeta* const& treasure) override {
        if (treasureCard) treasureCard->object.Destroy();
        treasureCard = rect.AddChild("Cell").Place(39, 10, 2, 0);
        ShowTreasure(*treasureCard, GetCardContent(*treasure));
        treasureCard->onClick = [this, treasure] {
            PlaySFX(app, "tap");
            ShowTreasureDescription(app, *treasure);
        };
    }

private:
    WeakRef<Rect> treasureCard;
};

}  // namespace

OwnedTreasureList::Cell& OwnedTreasureList::MakeCell(Object& object) {
    return object.Add<OwnedTreasureCell>();
}

TreasureMe::TreasureMe(Object& object, std::string dialogTitle,
                       const std::vector<std::int32_t>& ids)
    : Dialog(object),
      dialogTitle(std::move(dialogTitle)),
      height(8.5f + 11 * std::clamp(static_cast<float>(ids.size()), 1.0f, 5.0f)),
      tvc(holder.AddChild("TableView").Place(43, height - 8, 0, 7).Add<OwnedTreasureList>()) {
    for (const std::int32_t id : ids)
        if (const TreasureMeta* treasure = app.Get<Tables>().FindTreasure(id))
            tvc.tableData.push_back(treasure);
}

void TreasureMe::Start() {
    Open(height);
    AddTitle(dialogTitle, 2.5f);
    tvc.UpdateContents();
    if (tvc.tableData.empty())
        holder.AddChild("note")
            .Place(43, 6, 0, 8)
            .Add<Label>("还没有获得强化\n打败房间里的目标，就能选一个",
                        ui.Font(15, UiKit::black, Align::Centre));
}
