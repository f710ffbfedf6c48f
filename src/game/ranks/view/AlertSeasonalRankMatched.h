#pragma once
#include "game/data/SeasonalRank.h"
#include "game/ui/view/Dialog.h"

// A dialog in which players choose an opponent for a ranked duel.
class AlertSeasonalRankMatched : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;
    void Update() override;

    std::vector<SeasonalRankEnemy> offeredOpponents;
    int myRank = 0, myScore = 0;
    std::function<void(int userId)> OnEnemySelected;
    std::function<void(int userId)> OnUserTap;

private:
    void AddEnemy(const SeasonalRankEnemy& enemy, float top);
    void AddScoreChanges(Rect& cell, const SeasonalRankEnemy& enemy);

    std::int64_t alertClosesAt = 0;
};
