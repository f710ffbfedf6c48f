#pragma once
#include "game/store/Prices.h"
#include "game/ui/view/UiKit.h"

// An offer in the store, with its picture and price. A tap buys it, after a confirmation if it is
// not free.
class StoreCell : public Component {
public:
    StoreCell(Object& object, TypeStore type, int index);

private:
    void AddPromotion();

    void Refresh();
    void RefreshPromotion();
    void RefreshStarChest();
    void RefreshMoonDustPack();
    void SetPriceColor(Color color);
    void MarkProductAsBought();
    void ShowCornerTag(const std::string& text, float width);

    void HandleStoreCellClick();
    void HandlePromotionClick();
    void HandleStarChestClick();
    Task<> BuyStar();

    const UiKit& ui;
    const TypeStore type;  // section of the store
    const int index;       // index of the offer in its section
    const Price price;     // in dust, or in yuan for packs of moon dust
    Rect& cell;
    Image* top = nullptr;         // picture of the offer
    Image* bottom = nullptr;      // coloured bar behind the price
    Image* imageEquip = nullptr;  // picture of an item on promotion
    Label* priceText = nullptr;
    Label* amount = nullptr;    // text above the price
    Label* textNote = nullptr;  // red tag in the corner
};
