#pragma once
#include "game/ranks/view/PvpRecordsList.h"
#include "game/ui/view/Dialog.h"

// The latest fights against the player's recorded boss, or that there were none.
class AlertPvpRecords : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

    std::vector<PvpRecord> pvpRecords;
    std::function<void(int userId, ItemSchemeType fought)> OnUserTap;
    std::function<void(const PvpRecord&)> OnRevenge;
};

// Fetches them, and shows them with the ways to whoever fought, and to revenge.
void OpenPvpRecords(App& app);
