#include "game/ranks/view/AlertSeasonalRankMatched.h"

#include "engine/core/WallClock.h"
#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/GameDay.h"
#include "game/data/LookScore.h"
#include "game/data/RichText.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/ranks/SeasonalRankEnemies.h"
#include "game/ranks/SeasonalRankService.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlayerName.h"

static constexpr float headerHeight = 7, opponentHeight = 17, bottomMargin = 2;  // dp

static std::string FormatScores(const std::string& rank, const std::string& equipment) {
    return AttributeIcon(TextIcon::Points) + " " + rank + "  " +
           AttributeIcon(TextIcon::EquipmentScore) + " " + equipment;
}

void AlertSeasonalRankMatched::Start() {
    opensWithoutSound = true;
    alertClosesAt = TimeStampToEndOfDay(app.Get<WallClock>().Now());
    card.color = UiKit::page;
    Open(headerHeight + opponentHeight * float(offeredOpponents.size()) + bottomMargin);
    // A few pixels further to the right than the content of the screen below it.
    SetCardLeft(ui.Dp(2) + ui.xPad() + 2 * ui.lineHeight);
    const auto& me = app.Get<Data>().me;
    const int equipment = me ? GetEquippedLooksScore(app.Get<Tables>(), me->equipLook) : 0;
    holder.AddChild("textSeasonalRankInfo")
        .Place(15, 2.5f, 2, 2.5f)
        .Add<Label>(FormatScores(std::to_string(myScore), std::to_string(equipment)),
                    ui.Font(13, UiKit::black))
        .wrapsLines = false;
    float top = headerHeight;
    for (const SeasonalRankEnemy& enemy : offeredOpponents) {
        AddEnemy(enemy, top);
        top += opponentHeight;
    }
}

// Closes the dialog when its opponents are no longer available: on the next day, or when the player
// has paid for a duel, which has to be fought first.
void AlertSeasonalRankMatched::Update() {
    const bool hasPaid = app.Get<SeasonalRankService>().PaidDuel().has_value();
    if (hasPaid || app.Get<WallClock>().Now() >= alertClosesAt) Close();
}

void AlertSeasonalRankMatched::AddEnemy(const SeasonalRankEnemy& enemy, float top) {
    const bool isHidden = IsInTop200(myRank);
    Rect& cell = holder.AddChild("EnemyCandidateCell").Place(39, 16, 2, top);
    ui.Card(cell);
    auto& photo = cell.AddChild("image").Place(6, 6, 2, 2).Add<Image>("empty");
    photo.cornerRadius = photo.rect.size.x / 2;
    if (!isHidden) LoadUrlAndInto(photo, enemy.image, ImageType::s256Square);

    auto& name = cell.AddChild("name").Place(17, 3, 9, 2).Add<Label>();
    name.style = ui.Font(15, UiKit::title);
    name.style.bold = true;
    ShowPlayerName(name, isHidden ? "未知对手" : enemy.name, !isHidden && enemy.cardValid);
    const std::string scores =
        isHidden ? FormatScores(FormatApproximateScore(enemy.score),
                                FormatApproximateEquipScore(enemy.scoreEquip))
                 : FormatScores(std::to_string(enemy.score), std::to_string(enemy.scoreEquip));
    cell.AddChild("scores").Place(17, 3, 9, 5.2f).Add<Label>(scores, ui.Font(13, UiKit::black));
    AddScoreChanges(cell, enemy);

    Rect& challenge = cell.AddChild("challenge").Place(10, 5, 27, 2.5f);
    ui.Button(challenge, "挑战");
    OneClickRx(challenge, [this, user = enemy.user] {
        if (OnEnemySelected) OnEnemySelected(user);
    });
    OnTap(cell, [this, isHidden, user = enemy.user] {
        if (isHidden) return ToastPlayer(app, "已进入前 200 名，对手信息被隐藏了！");
        if (OnUserTap) OnUserTap(user);
    });
}

void AlertSeasonalRankMatched::AddScoreChanges(Rect& cell, const SeasonalRankEnemy& enemy) {
    const std::string icon = "  " + AttributeIcon(TextIcon::Points);
    const std::string texts[] = {
        "<color=#6DD49B>胜利</color>" + icon + " + " + std::to_string(enemy.scoreWin),
        "<color=#FF7E7E>失败</color>" + icon + " - " + std::to_string(-enemy.scoreLose)};
    cell.AddChild("line").Place(35, 0.12f, 2, 10).Add<Image>("", UiKit::gray);
    for (int i = 0; i < 2; ++i)
        cell.AddChild(i == 0 ? "win" : "lose")
            .Place(17, 3, 2 + 18 * float(i), 11.5f)
            .Add<Label>(texts[i], ui.Font(13, UiKit::black, Align::Centre));
}
