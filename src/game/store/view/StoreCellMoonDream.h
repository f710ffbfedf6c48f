#pragma once
#include "game/ui/view/UiKit.h"

// The moon chest, to be opened once or ten times. Tickets pay for it before moon dust does.
class StoreCellMoonDream : public Component {
public:
    explicit StoreCellMoonDream(Object& object);

private:
    void AddButton(bool isOneTime, float left);
    void AddTickets();
    void Buy(bool isOneTime);

    const UiKit& ui;
    Rect& cell;
};
