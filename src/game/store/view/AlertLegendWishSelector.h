#pragma once
#include "game/ui/view/Dialog.h"

class LegendWishList;

// After a certain number of moon chests, the player is guaranteed to get an item of the suit.
class AlertLegendWishSelector : public Dialog {  // lets the player wish for a legendary suit
public:
    using Dialog::Dialog;
    void Start() override;

private:
    Task<> SaveWishedSuit();

    LegendWishList* legendSuitTVC = nullptr;  // list of the legendary suits
};
