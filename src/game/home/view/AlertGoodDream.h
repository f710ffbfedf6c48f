#pragma once
#include "game/ui/view/Dialog.h"

// Shows the chests that players get for won battles: one kind contains equipment, the other gems.
// Players open them here.
class AlertGoodDream : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

private:
    struct Chest;
    static const Chest chests[2];
    void AddChest(const Chest& chest, float left);
    void AddMoreChestsButton(const Chest& chest, float left);
    void ShowChestRules();
};
