#pragma once
#include "game/account/Api.h"
#include "game/ranks/PvpTreasures.h"
#include "game/ui/view/Dialog.h"

// Chooses the seven treasures that the player's recorded boss carries: against other players, or in
// the wars of their guild. They are saved only as a full set.
class AlertPvpTreasuresEditor : public Dialog {
public:
    enum class EditMode { Pvp, GuildWar };

    explicit AlertPvpTreasuresEditor(Object& object) : Dialog(object) {}
    void Start() override;

    // At once. A boss of the guild's wars that has no set of its own starts with the other's.
    void Setup(EditMode mode, std::vector<TreasureMeta> saved = {});

private:
    void AddSelected();
    void ShowSelected(Rect& row, Label& title);
    Task<> Confirm();
    Task<Response<>> Save(const std::vector<TreasureMeta>& chosen);
    bool IsSaved() const;

    EditMode mode{};
    std::vector<TreasureMeta> savedTreasures;
    PvpTreasures treasures;
};
