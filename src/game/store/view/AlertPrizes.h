#pragma once
#include "game/account/Account.h"
#include "game/kit/view/Dialog.h"

// The pieces that came out of a chest. They pop up one after another; a tap tells more of one.
class AlertPrizes : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

    GachaResult drawn;

private:
    void AddPrize(Rect& cell, const LookItem& prize, bool isNew);
    std::string Refund() const;  // in dust, for copies that no level needs
};
