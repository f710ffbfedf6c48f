#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/ui/view/UiKit.h"

// A place on a board, in its rectangle; the first three have a medal.
class RankBadge : public Component {
public:
    explicit RankBadge(Object& object);
    void Show(int rank, bool isExact = false);  // 0: none; 2500 or "2K"

private:
    Image& medal;
    Label& text;
};

// A player's row on a board.
struct RankEntry {
    int userId = 0, rank = 0;
    std::string image, name, note;  // the note stands beside the name
    bool hasSeasonCard = false;
    std::string text;                  // below the name; empty: none
    std::optional<bool> isLiked = {};  // without it there is no heart
};

// Shows it on a card of 43 by 10 units. A tap leads to the player, one on the heart likes them.
class RankCard : public Component {
public:
    explicit RankCard(Object& object);
    void Show(const RankEntry& shown);

private:
    void ToggleLike();

    const UiKit& ui;
    RankBadge& place;
    Image& head;
    Label &nickname, &note, &text;
    Image& button;
    RankEntry entry;
};

// A board of them. A like shows on it wherever it was given.
class RankTable : public TableView<RankEntry> {
public:
    explicit RankTable(Object& object);

    static constexpr float rowHeight = 11;  // units

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }
};
