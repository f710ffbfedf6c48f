#pragma once
#include "game/account/Api.h"
#include "game/kit/view/Dialog.h"
#include "game/ranks/PvpTreasures.h"

// Chooses the seven treasures that a recorded boss carries: the player's own, or the guild's in its
// wars. They are saved only as a full set.
class AlertPvpTreasuresEditor : public Dialog {
public:
    using Saving = std::function<Task<Outcome<>>(std::vector<TreasureMeta>)>;

    explicit AlertPvpTreasuresEditor(Object& object) : Dialog(object) {}
    void Start() override;

    // One of the two, at once.
    void SetupPvp();  // for the player's own boss
    void Setup(std::vector<TreasureMeta> treasures, Saving saving);

private:
    void AddSelected();
    void ShowSelected(Rect& row, Label& title);
    Task<> Confirm();
    bool IsUnchanged() const;

    std::vector<TreasureMeta> initialTreasures;
    Saving save;
    PvpTreasures treasures;
};
