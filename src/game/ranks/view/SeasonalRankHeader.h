#pragma once
#include "game/kit/view/UiKit.h"
#include "game/ranks/SeasonalRankService.h"

// The card above the boards of ranked duels: the season, the way to its next reward, and what the
// player's recorded boss wears, carries and has fought.
class SeasonalRankHeader : public Component {
public:
    explicit SeasonalRankHeader(Object& object);

private:
    void AddProgress(Rect& block);
    void ShowProgress();

    SeasonalRankService& rankService;
    const float barWidth;
    Label *title = nullptr, *count = nullptr;
    Rect* bar = nullptr;
};
