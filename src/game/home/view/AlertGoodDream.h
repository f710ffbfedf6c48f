#pragma once
#include "game/ui/view/Dialog.h"

// There are two kinds of chests: one contains equipment, the other gems. Players open them here.
class AlertGoodDream : public Dialog {  // shows the chests that players get for won battles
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
