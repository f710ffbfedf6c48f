#pragma once
#include "game/ranks/SeasonalRankService.h"
#include "game/ui/view/UiKit.h"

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
