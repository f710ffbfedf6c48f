#pragma once
#include "game/ui/view/Dialog.h"

// The packs of moon dust, over whatever the player wanted it for. The first purchase of each pack
// brings twice as much.
class MoonDust : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;
};
