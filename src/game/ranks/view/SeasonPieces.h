#pragma once
#include "game/ui/view/UiKit.h"

class RankBadge;

// What the screens of ranked duels and of the guild war have in common.

// A row of a season's board, on the whole of its rectangle of 43 units' width.
struct ScoreRow {
    int rank = 0;
    std::string image, name;
    bool isSparkling = false;
    int score = 0;
};
class ScoreCard : public Component {
public:
    explicit ScoreCard(Object& object);
    void Show(const ScoreRow& row);

    std::function<void()> onClick;

private:
    RankBadge& place;
    Image& image;
    Label &name, &score;
};

// Tabs from `top` down, in units, and below them the board of the own group or that of all, above
// the own row.
struct SeasonBoards {
    Rect &grouped, &all, &mine;
};
SeasonBoards AddSeasonBoards(Rect& holder, float top);

// The card above them: what is played, until when, and four buttons at its lower edge.
Label& AddSeasonHeader(Rect& header, const char* title, const std::string& line);
void AddSeasonButton(Rect& header, int place, const char* picture, const char* text,
                     std::function<void()> action);

// The way into a fight, on the screen's own button. Closed, it only tells why.
void SetFightButton(Rect& navigationBar, const std::string& text, bool isOpen);
