#pragma once
#include "game/ui/view/Dialog.h"

// A dialog with the two kinds of chests that players get for won battles: one contains equipment,
// the other gems. Players open them here.
class AlertGoodDream : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

private:
    struct Chest;
    static const Chest chests[2];
    void AddChest(const Chest& chest, float left);
    void AddMoreButton(const Chest& chest, float left);
    void ShowChestRules();
};
