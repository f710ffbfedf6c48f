#pragma once
#include "game/ranks/SeasonalRankService.h"
#include "game/ui/view/UiKit.h"

// The card above the leaderboards of ranked duels. It shows the season and the progress to the next
// reward. Other players do not fight against the player, but against a boss with the player's
// equipment. The buttons of the card explain the rewards of duels, and lead to this equipment, the
// boss's treasures and its fights.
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
