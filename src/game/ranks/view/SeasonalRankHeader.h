#pragma once
#include "game/ranks/SeasonalRankService.h"
#include "game/ui/view/UiKit.h"

// The card above the leaderboards of ranked duels. It shows the season and the progress to the next
// reward. Its buttons explain the rewards, and lead to the equipment, treasures and fights of the
// boss that copies the player.
class SeasonalRankHeader : public Component {
public:
    explicit SeasonalRankHeader(Object& object);

private:
    void AddDuelProgress(Rect& block);
    void ShowDuelProgress();

    SeasonalRankService& rankService;
    const float barWidth;
    Label* title = nullptr;
    Label* count = nullptr;
    Rect* progressBar = nullptr;
};
