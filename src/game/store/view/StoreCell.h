#pragma once
#include "game/store/Prices.h"
#include "game/ui/view/UiKit.h"

// One offer of the store: its picture, its price, and a tap that buys it after a question. It
// follows the account.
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
    const Price price;  // packs of moon dust are paid in yuan
    Rect& cell;
    Image *top = nullptr, *bottom = nullptr, *imageEquip = nullptr;
    Label *priceText = nullptr, *amount = nullptr, *textNote = nullptr;
};
