#pragma once
#include "game/store/Prices.h"
#include "game/ui/view/UiKit.h"

// An offer in the store, with its picture and price. A tap buys it, after a confirmation. The cell
// is updated when the account changes.
class StoreCell : public Component {
public:
    StoreCell(Object& object, TypeStore type, int index);

private:
    void AddPromotion();

    void Refresh();
    void RefreshPromotion();
    void RefreshStarChest();
    void RefreshMoonPack();
    void SetPriceColor(Color color);
    void MarkProductAsBought();
    void ShowCornerTag(const std::string& text, float width);

    void HandleStoreCellClick();
    void HandlePromotionClick();
    void HandleStarChestClick();
    Task<> BuyStar();

    const UiKit& ui;
    const TypeStore type;
    const int index;
    const Price price;  // in dust, or in yuan for packs of moon dust
    Rect& cell;
    Image *top = nullptr, *bottom = nullptr, *imageEquip = nullptr;
    Label *priceText = nullptr, *amount = nullptr, *textNote = nullptr;
};
