#pragma once
#include "game/store/Prices.h"
#include "game/ui/view/UiKit.h"

// An offer in the store, with its picture and price. A tap buys it, after a confirmation. The cell
// is updated when the account changes.
class StoreCell : public Component {
public:
    StoreCell(Object& object, TypeStore type, int index);

private:
    void AddOffer();

    void Refresh();
    void RefreshOffer();
    void RefreshStarChest();
    void RefreshPack();
    void PaintPrice(Color color);
    void ShowDone();
    void ShowNote(const std::string& text, float width);

    void Tap();
    void TapOffer();
    void TapStarChest();
    Task<> BuyStar();

    const UiKit& ui;
    const TypeStore type;
    const int index;
    const Price price;  // in yuan for packs of moon dust
    Rect& cell;
    Image *top = nullptr, *bottom = nullptr, *imageEquip = nullptr;
    Label *priceText = nullptr, *amount = nullptr, *textNote = nullptr;
};
