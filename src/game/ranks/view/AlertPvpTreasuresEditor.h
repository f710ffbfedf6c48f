#pragma once
#include "game/account/Api.h"
#include "game/ranks/PvpTreasures.h"
#include "game/ui/view/Dialog.h"

// A dialog in which players choose the seven treasures of the boss that copies them. There is one
// set for duels and runs, and one for guild wars. Only complete sets can be saved.
class AlertPvpTreasuresEditor : public Dialog {
public:
    enum class EditMode { Pvp, GuildWar };

    explicit AlertPvpTreasuresEditor(Object& object) : Dialog(object) {}
    void Start() override;

    // Must be called right after the dialog was opened. `saved` is only used for guild wars: it
    // contains the treasures that are currently chosen for them. If it is empty, the dialog starts
    // with the treasures that are chosen for duels.
    void SetInitialTreasures(EditMode mode, std::vector<TreasureMeta> saved = {});

private:
    void AddSelectedTreasuresRow();
    void UpdateSelectedTreasuresRow(Rect& row, Label& title);
    Task<> ConfirmTreasures();
    Task<Response<>> SavePvpTreasures(const std::vector<TreasureMeta>& chosen);
    bool HasUnchangedTreasures() const;

    EditMode mode{};
    std::vector<TreasureMeta> savedPvpTreasures;
    PvpTreasures treasures;
};
