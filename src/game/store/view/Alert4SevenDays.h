#pragma once
#include "game/store/SevenDays.h"
#include "game/ui/view/Dialog.h"

// There is one gift for each day. The player claims the available gift by tapping it.
class Alert4SevenDays : public Dialog {  // shows the gifts of a player's first seven days
public:
    using Dialog::Dialog;
    void Start() override;

    std::string title;  // title of the dialog

private:
    void AddInfoButton();
    void AddGift(Rect& cell, int day);
    void HandleGiftClick(const SevenGiftItem& gift);
    Task<> ClaimMoonChests();
};
