#pragma once
#include "game/ui/view/Dialog.h"

class LegendWishList;

// Lets the player wish for a legendary suit. After a certain number of moon chests, the player is
// guaranteed to get an item of this suit.
class AlertLegendWishSelector : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

private:
    Task<> SaveWishedSuit();

    LegendWishList* legendSuitTVC = nullptr;
};
