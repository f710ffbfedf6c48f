#include "game/guild/war/view/GuildPkProgress.h"

#include <algorithm>

#include "game/data/RichText.h"
#include "game/guild/view/GuildDetailScreen.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlayerName.h"

static constexpr float width = 39;  // layout units, like all sizes in this file

GuildPkProgress::GuildPkProgress(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      rect(GetOrAddRect(object).AddChild("points").Place(width, 5, 0, 3.9f)),
      ownSide(AddGuildSide(true)),
      opponent(AddGuildSide(false)) {
    GetOrAddRect(object)
        .AddChild("guildNameVs")
        .Place(4, 3, width / 2 - 2, 0)
        .Add<Label>("VS", ui.Font(15, UiKit::orange, Align::Centre, true));
    for (const bool isAttack : {true, false})
        rect.AddChild(isAttack ? "attackIconText" : "defenseIconText")
            .Place(2, 2, width / 2 - 1, isAttack ? 0 : 3)
            .Add<Label>(AttributeIcon(isAttack ? TextIcon::GuildAttack : TextIcon::GuildDefence),
                        ui.Font(13, UiKit::black, Align::Centre));
    for (GuildSide* side : {&ownSide, &opponent})
        OnTap(side->icon.rect, [this, side] { ShowGuild(app, side->guild); });
}

Label& GuildPkProgress::AddGuildName(bool isMine) {
    auto& name = GetOrAddRect(object)
                     .AddChild(isMine ? "guildNameA" : "guildNameB")
                     .Place(14.5f, 3, isMine ? 2 : width - 16.5f, 0)
                     .Add<Label>();
    name.style = ui.Font(15, UiKit::title, isMine ? Align::Left : Align::Right, true);
    return name;
}

GuildPkProgress::GuildSide GuildPkProgress::AddGuildSide(bool isMine) {
    auto& icon = rect.AddChild(isMine ? "guildAIcon" : "guildBIcon")
                     .Place(5, 5, isMine ? 2 : width - 7, 0)
                     .Add<Image>();
    icon.cornerRadius = ui.Dp(1);
    return {AddGuildName(isMine), icon, AddPointsBar(isMine, true), AddPointsBar(isMine, false)};
}

// Adds the attack points or the defence points of one guild, as a number and a bar. The bars of
// both guilds grow towards the middle.
GuildPkProgress::PointsBar GuildPkProgress::AddPointsBar(bool isMine, bool isAttack) {
    const std::string side = isMine ? "A" : "B";
    const float top = isAttack ? 0 : 3, barTop = top + 0.25f;
    auto& text = rect.AddChild((isAttack ? "attackScore" : "defenceScore") + side)
                     .Place(4.5f, 2, isMine ? 7.25f : width - 11.75f, top)
                     .Add<Label>("", ui.Font(12, UiKit::title, Align::Centre, true));
    text.shrinksToFit = true;
    Rect& track = rect.AddChild((isAttack ? "attackProgressBar" : "defenseProgressBar") + side)
                      .Place(6, 1.5f, isMine ? 12.25f : width - 18.25f, barTop);
    track.Add<Image>("", UiKit::gray).cornerRadius = ui.Dp(0.75f);
    auto& bar = track.AddChild("fill")
                    .Place(6, 1.5f, 0, 0)
                    .Add<Image>("", isAttack ? UiKit::orange : UiKit::blue);
    bar.cornerRadius = ui.Dp(0.75f);
    bar.fillMode = Image::FillMode::FromLeft;
    if (!isMine) bar.rect.scale.x = -1;
    return {text, bar};
}

void GuildPkProgress::Show(GuildSide& side, const WarSide& values) {
    constexpr float maxPoints = 5000;
    side.guild = values.guildId;
    ShowPlayerName(side.name, values.name);
    LoadUrlAndInto(side.icon, values.avatar, ImageType::s256Square);
    const auto showPoints = [](const PointsBar& points, int count) {
        points.text.text = std::to_string(count);
        points.bar.fillAmount = std::clamp(float(count) / maxPoints, 0.0f, 1.0f);
    };
    showPoints(side.attack, values.attackScore);
    showPoints(side.defense, values.defenseScore);
}

void GuildPkProgress::Show(const WarMatchup& matchup) {
    Show(ownSide, matchup.ownSide);
    Show(opponent, matchup.opponent);
}
