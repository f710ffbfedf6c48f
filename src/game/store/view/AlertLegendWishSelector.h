#pragma once
#include "game/ui/view/Dialog.h"

class LegendWishList;

// A dialog in which the player wishes for a legendary suit. Moon chests are guaranteed to contain
// an item of that suit after a certain number of chests.
class AlertLegendWishSelector : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

private:
    Task<> SaveWish();

    LegendWishList* legendSuitTVC = nullptr;  // list of the legendary suits
};
