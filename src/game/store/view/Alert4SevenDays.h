#pragma once
#include "game/store/SevenDays.h"
#include "game/ui/view/Dialog.h"

// Shows the seven gifts for new players, who get at most one a day.
class Alert4SevenDays : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

    std::string title;

private:
    void AddInfoButton();
    void AddGift(Rect& cell, int day);
    void HandleGiftClick(const SevenGiftItem& gift);
    Task<> ClaimMoonChests();
};
