#pragma once
#include "game/ui/view/UiKit.h"

// The moon chest in the store. The player opens one or ten chests at a time, and pays with tickets
// first, then with moon dust.
class StoreCellMoonDream : public Component {
public:
    explicit StoreCellMoonDream(Object& object);

private:
    void AddButton(bool isOneTime, float left);
    void AddTicketCountLabel();
    void Buy(bool isOneTime);

    const UiKit& ui;
    Rect& cell;
};
