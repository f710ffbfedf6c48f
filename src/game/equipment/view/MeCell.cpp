#include "game/equipment/view/MeCell.h"

#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/Gems.h"
#include "game/data/Looks.h"
#include "game/data/StructMe.h"
#include "game/equipment/view/PieceDetail.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"

MeCell::MeCell(Object& object) : Component(object), rect(GetOrAddRect(object)) {
    OnTap(rect, [this] { ShowDetail(); });
}

void MeCell::Show(const std::optional<LookItem>& item) {
    lookItem = item;
    owner = nullptr;
    Draw();
}

void MeCell::ShowForPlayer(const StructUser& user, const std::optional<LookItem>& item) {
    lookItem = item;
    owner = &user;
    Draw();
}

void MeCell::ShowUpgradeMark(bool on) {
    if (!better && !on) return;
    if (!better) {
        better = &rect.AddChild("better").Place(2.6f, 2.6f, -0.4f, 4.8f);
        better->Add<Image>("attribute/k32");
        better->takesTouch = false;
    }
    better->Show(on);
}

// An item that this version of the game does not know is shown as an empty cell.
void MeCell::Draw() {
    const auto& tables = app.Get<Tables>();
    if (lookItem && lookItem->IsGem()) {
        const int scheme = app.Get<Data>().account.Get().itemScheme.scheme;
        if (const auto gem = ToGemFacade(tables, *lookItem, scheme)) {
            ShowItemCell(rect, gem->imageUri, gem->quality, GemCntNice(gem->leftCount));
            return;
        }
    } else if (lookItem) {
        lookItem = WithQuality(tables, *lookItem);
        if (lookItem->quality > 0) {
            ShowItemCell(rect, GetImageUri(*lookItem), lookItem->quality,
                         std::to_string(GetLookLevel(*lookItem)) + " 级");
            return;
        }
    }
    lookItem.reset();
    ShowEmptyCell(rect);
}

void MeCell::ShowDetail() {
    if (!lookItem) return ToastPlayer(app, "这里还没有装备");
    if (owner) return ShowPieceOf(app, *lookItem, *owner);
    lookItem->IsGem() ? ShowMyGem(app, *lookItem) : ShowMyPiece(app, *lookItem);
}
