#pragma once
#include "game/ranks/view/PvpRecordsList.h"
#include "game/ui/view/Dialog.h"

// A dialog with the latest fights of other players against a boss that is a copy of the signed-in
// player.
class AlertPvpRecords : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

    std::vector<PvpRecord> pvpRecords;
    std::function<void(int userId, ItemSchemeType loadout)> OnUserTap;
    std::function<void(const PvpRecord&)> OnRevenge;
};

// Loads the fights and shows them in the dialog.
void OpenPvpRecords(App& app);
