#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/ui/view/UiKit.h"

// Shows a rank on a leaderboard, with a medal for ranks 1 to 3. It fills its rectangle.
class RankBadge : public Component {
public:
    explicit RankBadge(Object& object);
    void Show(int rank, bool isExact = false);  // 0: no rank; `isExact`: shows 2500 instead of "2K"

private:
    Image& medal;
    Label& text;
};

struct RankEntry {
    int userId = 0, rank = 0;
    std::string image, name, valueText;  // `valueText` is shown next to the name
    bool hasSeasonCard = false;
    std::string subtitle;  // shown below the name; can be empty
    // whether the heart is filled; without a value there is no heart
    std::optional<bool> isLiked = {};
};

// Shows a player of a leaderboard on a card of 43 by 10 layout units. A tap on the card opens the
// player's profile. A tap on the heart likes the player or removes the like.
class RankCard : public Component {
public:
    explicit RankCard(Object& object);
    void Show(const RankEntry& newEntry);

private:
    void ToggleLike();

    const UiKit& ui;
    RankBadge& badge;
    Image& photo;
    Label &nickname, &levelOrScoreLabel, &subtitleLabel;
    Image& likeHeart;
    RankEntry entry;
};

// A leaderboard. Its hearts are updated whenever the player likes somebody or removes a like, even
// on another screen.
class LeaderboardTable : public TableView<RankEntry> {
public:
    explicit LeaderboardTable(Object& object);

    static constexpr float rowHeight = 11;  // in layout units

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }
};
