#pragma once
#include "game/ui/view/UiKit.h"

// The player opens one or ten chests at a time, and pays with tickets first, then with moon dust.
class StoreCellMoonDream : public Component {
public:
    explicit StoreCellMoonDream(Object& object);  // the moon chest in the store

private:
    void AddButton(bool isOneTime, float left);  // for opening one chest or ten
    void AddTicketCountLabel();
    void Buy(bool isOneTime);  // buys one moon chest or ten

    const UiKit& ui;
    Rect& cell;
};
