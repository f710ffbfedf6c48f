/*
 * Builds the parts that season screens share: a card for a leaderboard row, two tabbed lists above
 * a fixed row, a header with buttons, and the look of the fight button. The functions only add and
 * arrange children of a rectangle that the caller provides; the caller then fills in the data
 * through what they return. Some positions are computed from the height of that rectangle, so it
 * must have its final size before the call.
 */
#include "game/ranks/view/SeasonParts.h"

#include "game/data/RichText.h"
#include "game/ranks/view/RankCard.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlayerName.h"
#include "game/ui/view/TabLayout.h"

// The columns are laid out for a width of 43 units: the name ends at 30.75, just before the score,
// which ends at 41 and leaves a margin of 2.
SeasonLeaderboardCard::SeasonLeaderboardCard(Object& object)
    : Component(object),
      badge(GetOrAddRect(object).AddChild("rankHolder").Place(4, 4, 1.5f, 1.25f).Add<RankBadge>()),
      image(GetOrAddRect(object).AddChild("userIcon").Place(5, 5, 6.5f, 0.75f).Add<Image>()),
      name(GetOrAddRect(object).AddChild("userName").Place(18, 3, 12.75f, 1.75f).Add<Label>()),
      score(GetOrAddRect(object).AddChild("userScore").Place(10, 3, 31, 1.75f).Add<Label>()) {
    const auto& ui = app.Get<UiKit>();
    Rect& rect = GetOrAddRect(object);
    ui.Card(rect);
    image.cornerRadius = ui.Dp(1);
    name.style = ui.Font(15, UiKit::title, Align::Left, true);
    score.style = ui.Font(13, UiKit::black, Align::Right);
    ::OnTap(rect, [this] {
        // Tested at the time of the tap, so the callback can be set or replaced after
        // construction, or left empty.
        if (onClick) onClick();
    });
}

void SeasonLeaderboardCard::Show(const SeasonLeaderboardRow& row) {
    badge.Show(row.rank, true);
    LoadUrlAndInto(image, row.image, ImageType::s256Square);
    ShowPlayerName(name, row.name, row.isNameHighlighted);
    score.text = AttributeIcon(TextIcon::Points) + " " + std::to_string(row.score);
}

SeasonLeaderboards AddSeasonLeaderboards(Rect& holder, float top) {
    const UiKit& ui = holder.object.app.Get<UiKit>();
    const float width = ui.screenWidthPad(), bar = ui.Dp(8.5f);
    auto& tabs = holder.AddChild("tabLayout")
                     .Place(43, 5, 2, top)
                     .Add<TabLayout>(std::vector<std::string>{"分组榜", "总榜"});
    // The tabs are 5 units high with a gap of 0.5 below: for a `top` of 10, the lists start at
    // 15.5. They end where the bar for the single row begins, so nothing overlaps.
    const float listTop = ui.Dp(top + 5.5f), height = holder.size.y - bar - listTop;
    const auto addRect = [&](const char* name) -> Rect& {
        return holder.AddChild(name).setTransform(width, height, 0, listTop);
    };
    Rect &grouped = addRect("groupedTableView"), &all = addRect("allTableView");
    Rect& myRow = holder.AddChild("holderMe").setTransform(width, bar, 0, holder.size.y - bar);
    const Box wholeWidth{{-ui.xPad(), 0}, {ui.xPad(), 0}};
    myRow.Add<Image>("", UiKit::white).outwardMargin = wholeWidth;
    myRow.AddChild("line")
        .setTransform(width, ui.lineHeight, 0, 0)
        .Add<Image>("", UiKit::blackLight)
        .outwardMargin = wholeWidth;
    // The indexes follow the order of the tab titles above. Both lists stay in place, and only
    // their visibility changes.
    tabs.currentTab.Watch(tabs, [&grouped, &all](int tab) {
        grouped.SetVisible(tab == 0);
        all.SetVisible(tab == 1);
    });
    // The cell is 6.5 units high in a bar of 8.5, so 1 unit stays free above and below.
    return {grouped, all, myRow.AddChild("myCell").Place(43, 6.5f, 2, 1)};
}

// Returns the label of the season line, so that callers can pass an empty text at first and update
// it later.
Label& AddSeasonHeader(Rect& header, const char* title, const std::string& seasonText) {
    const UiKit& ui = header.object.app.Get<UiKit>();
    ui.Card(header).ninePatchCornerSize = ui.Dp(1.5f);
    header.AddChild("title")
        .Place(43, 3, 0, 1.5f)
        .Add<Label>(title, ui.Font(18, UiKit::title, Align::Centre, true));
    return header.AddChild("timeDescription")
        .Place(43, 2, 0, 4.9f)
        .Add<Label>(seasonText, ui.Font(13, UiKit::faded, Align::Centre));
}

void AddSeasonButton(Rect& header, int index, const char* picture, const char* text,
                     std::function<void()> action) {
    const UiKit& ui = header.app.Get<UiKit>();
    // Four buttons fill the width between margins of 2 units: the last starts at 31.25 and ends at
    // 41 of 43. They are 8 units high and end 1 unit above the lower edge, so on a header of 25
    // units they start at 16. `picture` also serves as the name of the child.
    Rect& button = header.AddChild(picture).Place(9.75f, 8, 2 + 9.75f * float(index),
                                                  header.size.y / ui.unit - 9);
    button.AddChild("icon").Place(4, 4, 2.875f, 0.5f).Add<Image>(picture);
    button.AddChild("text")
        .Place(9.75f, 2.5f, 0, 5)
        .Add<Label>(text, ui.Font(15, UiKit::title, Align::Centre, true));
    OnTap(button, std::move(action));
}

void SetFightButton(Rect& navigationBar, const std::string& text, bool isOpen) {
    // The bar must already have a child "button" that holds both a Label and a UiButton.
    Object& button = *navigationBar.object.Child("button");
    button.Find<Label>()->text = text;
    auto& uiButton = *button.Find<UiButton>();
    uiButton.SetTypeButton(isOpen ? ButtonType::Blue : ButtonType::Dark);
    uiButton.enabled = isOpen;
}
