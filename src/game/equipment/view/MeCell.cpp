#include "game/equipment/view/MeCell.h"

#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/Gems.h"
#include "game/data/Looks.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/data/Tables.h"
#include "game/equipment/view/ItemDetail.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"

MeCell::MeCell(Object& object) : Component(object), rect(GetOrAddRect(object)) {
    OnTap(rect, [this] { ShowItemDetail(); });
}

void MeCell::Show(const std::optional<LookItem>& item) {
    lookItem = item;
    owner = nullptr;
    UpdateContent();
}

void MeCell::ShowItemForPlayer(const StructUser& user, const std::optional<LookItem>& item) {
    lookItem = item;
    owner = &user;
    UpdateContent();
}

void MeCell::ShowBetterItemMark(bool isShown) {
    if (!betterItemMark && !isShown) return;
    if (!betterItemMark) {
        betterItemMark = &rect.AddChild("better").Place(2.6f, 2.6f, -0.4f, 4.8f);
        betterItemMark->Add<Image>("attribute/k32");
        betterItemMark->acceptsTouches = false;
    }
    betterItemMark->SetVisible(isShown);
}

// An item that this version of the game does not know is shown as an empty cell.
void MeCell::UpdateContent() {
    const auto& tables = app.Get<Tables>();
    if (lookItem && lookItem->IsGem()) {
        const int scheme = app.Get<Data>().account.Get().itemScheme.scheme;
        if (const auto gem = ToGemFacade(tables, *lookItem, scheme)) {
            ShowItemCell(rect, gem->imageUri, gem->quality, GemCntNice(gem->unusedGemCount));
            return;
        }
    } else if (lookItem) {
        lookItem = FillInQuality(tables, *lookItem);
        if (lookItem->quality > 0) {
            ShowItemCell(rect, GetImageUri(*lookItem), lookItem->quality,
                         std::to_string(GetLookLevel(*lookItem)) + " 级");
            return;
        }
    }
    lookItem.reset();
    ShowEmptyCell(rect);
}

void MeCell::ShowItemDetail() {
    if (!lookItem) return ToastPlayer(app, "这里还没有装备");
    if (owner) return ShowItemOfPlayer(app, *lookItem, *owner);
    lookItem->IsGem() ? ShowMyGem(app, *lookItem) : ShowMyItem(app, *lookItem);
}
