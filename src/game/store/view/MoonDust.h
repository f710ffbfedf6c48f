#pragma once
#include "game/ui/view/Dialog.h"

// A dialog with the packs of moon dust. It opens where the player needs moon dust for something.
// The first purchase of each pack contains more of it.
class MoonDust : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;
};
