#pragma once
#include "engine/core/App.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/Tables.h"

// Keeps up with how strong the signed-in player's equipment is, and tells the game server when one
// of the four loadouts has changed its score. A service of the home scene.
class LookScoreService : public Component {
public:
    explicit LookScoreService(Object& object);
    void Start() override;
    void LateUpdate() override;

    Property<int> score;  // of what is worn

private:
    struct Scores {
        std::array<int, 4> ofLoadouts;
        int scheme;
        bool operator==(const Scores&) const = default;
    };
    Scores ComputeScores() const;
    Scores LastSent() const;
    void SaveSentScores(const Scores& sent) const;
    Task<> SendScores();

    Data& data;
    const Tables& tables;
    const GPlayerPrefs prefs;
    bool isDirty = true;  // all that changes in a frame is counted once
    bool isSending = false;
    std::optional<double> sendAt;
};
