#pragma once
#include "game/ui/view/Dialog.h"

class LegendWishList;

// The player picks the legendary suit of which the moon chests will hold a piece in time.
class AlertLegendWishSelector : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

private:
    Task<> Confirm();

    LegendWishList* legendSuitTVC = nullptr;
};
