#pragma once
#include "engine/core/App.h"
#include "game/data/GPlayerPrefs.h"

class Tables;

// Computes the equipment score of the signed-in player, and sends the scores of all four loadouts
// to the game server after changes. A service of the main scene.
class LookScoreService : public Component {
public:
    explicit LookScoreService(Object& object);
    void Start() override;
    void LateUpdate() override;

    Property<int> score;

private:
    struct LoadoutScores {
        std::array<int, 4> loadoutScores;
        int scheme;  // number of the equipped loadout
        bool operator==(const LoadoutScores&) const = default;
    };
    LoadoutScores ComputeLoadoutScores() const;
    LoadoutScores GetLastSentScores() const;
    void SaveSentScores(const LoadoutScores& sent) const;
    Task<> SendLoadoutScores();

    Data& data;
    const Tables& tables;
    const GPlayerPrefs prefs;
    // the score is computed once at the end of the frame, however often the account changes
    bool mustUpdateEquipmentScore = true;
    bool isSendingLoadoutScores = false;
    std::optional<double> sendLoadoutScoresAt;
};
