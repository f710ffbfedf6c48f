#pragma once
#include "game/store/SevenDays.h"
#include "game/ui/view/Dialog.h"

// Shows the gifts of a player's first week. The player claims the available gift by tapping it.
class Alert4SevenDays : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

    std::string title;

private:
    void AddTip();
    void AddGift(Rect& place, int day);
    void Tap(const SevenGiftItem& gift);
    Task<> ClaimMoonChests();
};
