#pragma once
#include "game/ui/view/UiKit.h"

class RankBadge;

// Elements that the screens of ranked duels and of guild wars have in common.

// A row on a season's leaderboard, and the card that shows it. The card fills its rectangle, which
// must be 43 layout units wide.
struct SeasonLeaderboardRow {
    int rank = 0;
    std::string image, name;
    bool isNameHighlighted = false;
    int score = 0;
};
class SeasonLeaderboardCard : public Component {
public:
    explicit SeasonLeaderboardCard(Object& object);
    void Show(const SeasonLeaderboardRow& row);

    std::function<void()> onClick;

private:
    RankBadge& badge;
    Image& image;
    Label &name, &score;
};

// Adds two tabs, and empty rectangles for the leaderboards that they switch between: that of a
// group and that of everybody. Another rectangle, below them, is for a single row, such as the
// player's own. The caller fills the rectangles. `top` is the upper edge of the tabs, in layout
// units.
struct SeasonLeaderboards {
    Rect &groupLeaderboardRect, &allLeaderboardRect, &myRowRect;
};
SeasonLeaderboards AddSeasonLeaderboards(Rect& holder, float top);

// Fills the card above the leaderboards: AddSeasonHeader adds the title and a line about the
// season, AddSeasonButton one of four buttons at the lower edge. Its `index` is 0 to 3.
Label& AddSeasonHeader(Rect& header, const char* title, const std::string& seasonText);
void AddSeasonButton(Rect& header, int index, const char* picture, const char* text,
                     std::function<void()> action);

// Changes the button in the screen's navigation bar, which starts a fight. If `isOpen` is false, it
// looks disabled, and its text says why. But taps still emit Screen::onButton.
void SetFightButton(Rect& navigationBar, const std::string& text, bool isOpen);
