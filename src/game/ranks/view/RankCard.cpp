/*
 * Shows leaderboard entries as cards and keeps their hearts in step with the player's
 * relationships. The table makes a RankRow per cell, the row passes its entry to a RankCard, and
 * the card keeps a copy for its tap handlers. Taps on a heart never edit the entry: the change
 * comes back through the relation event to LeaderboardTable, which corrects its data and redraws
 * the cell.
 */
#include "game/ranks/view/RankCard.h"

#include "game/account/Account.h"
#include "game/data/GSubjects.h"
#include "game/profile/Likes.h"
#include "game/ranks/Leaderboard.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/PlayerName.h"

RankBadge::RankBadge(Object& object)
    : Component(object), medal(object.Add<Image>()), text(object.Add<Label>()) {
    text.shrinksToFit = true;
}

void RankBadge::Show(int rank, bool isExact) {
    const bool hasMedal = rank >= 1 && rank <= 3;
    medal.picture = hasMedal ? "place" + std::to_string(rank) : "";
    // An image without a picture is drawn as a plain area in its colour, so the colour must be
    // cleared as well to hide the medal.
    medal.color = Color(hasMedal ? 1 : 0);
    // Rank 0 goes to FormatRank even if `isExact` is true, so "no rank" looks the same in both
    // modes.
    text.text = isExact && rank > 0 ? std::to_string(rank) : FormatRank(rank);
    text.style =
        app.Get<UiKit>().Font(13, hasMedal ? UiKit::white : UiKit::black, Align::Centre, hasMedal);
}

// The nickname and the level label get no position here, because Show places them anew for each
// entry.
RankCard::RankCard(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      badge(GetOrAddRect(object).AddChild("rank").Place(4, 4, 1.5f, 3).Add<RankBadge>()),
      photo(GetOrAddRect(object).AddChild("head").Place(6, 6, 7, 2).Add<Image>()),
      nickname(GetOrAddRect(object).AddChild("nickname").Add<Label>()),
      levelOrScoreLabel(GetOrAddRect(object).AddChild("level").Add<Label>()),
      subtitleLabel(GetOrAddRect(object).AddChild("me").Place(21, 3, 14.5f, 5).Add<Label>()),
      likeHeart(GetOrAddRect(object).AddChild("button").Place(4, 4, 36.5f, 3).Add<Image>("like")) {
    ui.Card(GetOrAddRect(object));
    photo.cornerRadius = ui.Dp(1.5f);
    nickname.style = ui.Font(15, UiKit::title, Align::Left, true);
    levelOrScoreLabel.style = ui.Font(13, UiKit::blue);
    levelOrScoreLabel.shrinksToFit = true;
    subtitleLabel.style = ui.Font(13, UiKit::faded);
    OneClickRx(likeHeart.rect, [this] { ToggleLike(); });
    // Reads `entry` at the time of the tap, so a card that was filled again opens the profile of
    // the player it shows now.
    OnTap(GetOrAddRect(object), [this] { OpenProfile(app, entry.userId); });
}

void RankCard::Show(const RankEntry& newEntry) {
    entry = newEntry;
    badge.Show(entry.rank);
    LoadUrlAndInto(photo, entry.image, ImageType::s256Square);
    // Without a subtitle the name, 3 units high, is centred on the card of 10: 3.5 + 3 + 3.5. With
    // one, the name takes units 2 to 5 and the subtitle 5 to 8.
    const float top = entry.subtitle.empty() ? 3.5f : 2;
    nickname.rect.Place(15, 3, 14.5f, top);
    ShowPlayerName(nickname, entry.name, entry.hasSeasonCard);
    levelOrScoreLabel.text = entry.valueText;
    // The label follows the name with a gap of 1 unit: a name 8 units wide starts at 14.5, so the
    // label starts at 23.5. This needs the name's text to be set first. The text size is in
    // pixels, hence the division.
    levelOrScoreLabel.rect.Place(6, 3, 15.5f + nickname.GetTextSize().x / ui.unit, top);
    subtitleLabel.rect.SetVisible(!entry.subtitle.empty());
    ShowPlayerName(subtitleLabel, entry.subtitle);
    likeHeart.rect.SetVisible(entry.isLiked.has_value());
    likeHeart.color = entry.isLiked.value_or(false) ? UiKit::red : UiKit::blackLight;
}

// Likes the player or removes the like. This only changes the relationship; when the leaderboard
// notices the change, it updates the heart.
void RankCard::ToggleLike() {
    // A copy, because the card may show another player by the time the action sheet is answered.
    const int user = entry.userId;
    // `isLiked` must have a value here. Show hides the heart of entries without one.
    if (!*entry.isLiked) {
        PlaySFX(app, "like");
        return void(Like(app, user));
    }
    PlaySFX(app, "tap");
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {"取消赞", [&app = app, user] { (void)Unlike(app, user); }}};
}

namespace {

class RankRow : public TableViewCell<RankEntry> {
public:
    explicit RankRow(Object& object)
        : TableViewCell(object),
          card(rect.AddChild("holder").Place(43, 10, 2, 0).Add<RankCard>()) {}
    void UpdateContent(const RankEntry& entry) override { card.Show(entry); }

private:
    RankCard& card;
};

}  // namespace

LeaderboardTable::LeaderboardTable(Object& object) : TableView(object) {
    padding = glm::vec2(app.Get<UiKit>().Dp(1));
    app.Get<GSubjects>().relation.changed.Listen(*this, [this](int user, RelationshipType now) {
        for (int i = 0; i < std::ssize(tableData); ++i) {
            // Entries without a heart stay without one. The loop goes on after a match, so further
            // rows of the same user are updated too.
            if (tableData[i].userId != user || !tableData[i].isLiked) continue;
            // The table's data has to change, not just the cell, because cells are filled from it.
            // A friend counts as liked too.
            tableData[i].isLiked =
                now == RelationshipType::MELIKE || now == RelationshipType::FRIEND;
            UpdateOneCell(i);
        }
    });
}

LeaderboardTable::Cell& LeaderboardTable::MakeCell(Object& object) { return object.Add<RankRow>(); }
