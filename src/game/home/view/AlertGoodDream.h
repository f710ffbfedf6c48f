#pragma once
#include "game/ui/view/Dialog.h"

// The chests that won battles fill: one with equipment, one with gems. What is ready opens here.
class AlertGoodDream : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

private:
    struct Chest;
    static const Chest chests[2];
    void AddChest(const Chest& chest, float left);
    void AddMore(const Chest& chest, float left);
    void ShowRules();
};
