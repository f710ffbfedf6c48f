#include "game/battle/treasures/view/TreasureCard.h"

#include "game/data/Tables.h"
#include "game/data/Terms.h"
#include "game/data/TreasureRows.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/ItemCell.h"

TreasureCardContent GetCardContent(const TreasureMeta& treasure) {
    return {treasure.icon, treasure.tag2, std::to_string(treasure.tag2), treasure.title,
            treasure.content};
}

// Short texts are centred vertically.
void ShowTreasure(Rect& card, const TreasureCardContent& cardContent) {
    const UiKit& ui = card.object.app.Get<UiKit>();
    ui.Card(card);
    ShowItemCell(card.AddChild("image").Place(8, 8, 1, 1), cardContent.imageName,
                 cardContent.quality, cardContent.tag);
    Rect& content = card.AddChild("content").Place(27, 5, 11, 4);
    auto& text = content.Add<Label>(cardContent.content, ui.Font(15, UiKit::black));
    const bool isShort = text.GetTextSize(content.size.x).y <= ui.Dp(3);
    if (isShort) content.Place(27, 3, 11, 5);
    auto& title = card.AddChild("title")
                      .Place(27, 3, 11, isShort ? 2 : 1)
                      .Add<Label>(cardContent.title, ui.Font(18, UiKit::title, Align::Left, true));
    UiKit::QualityTitle(title, cardContent.quality);
}

void ShowTreasureDescription(App& app, const TreasureMeta& treasure) {
    auto& alert = ShowAlert(app, GetDescription(treasure), treasure.title);
    alert.stringImage = treasure.icon;
    alert.quality = treasure.tag2;
    alert.arg = 2;
}
