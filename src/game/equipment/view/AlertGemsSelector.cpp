/*
 * Fills a scrolling grid with a cell for each gem and passes the tapped gem to `OnItemClick`.
 * Start reads `title` and `gems`, so they must be set before it runs.
 */
#include "game/equipment/view/AlertGemsSelector.h"

#include "engine/screen/canvas/GridLayout.h"
#include "engine/screen/canvas/ScrollView.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/PlaySFX.h"

void AlertGemsSelector::Start() {
    Open(28);
    AddTitle(title, 4);
    Rect& list = holder.AddChild("content").Place(39, 16, 2, 9).Add<ScrollView>().content;
    for (const GemFacade& gem : gems) {
        Rect& cell = list.AddChild("GemCell").Place(7, 7, 0, 0);
        ShowItemCell(cell, gem.imageUri, gem.quality, GemCntNice(gem.unusedGemCount));
        cell.onClick = [this, gem] { AlertItemClick(gem); };
    }
    // Five cells of 7 and four gaps of 1 fill the list's width of 39.
    list.setHeight(
        list.Add<GridLayout>(5, glm::vec2(ui.Dp(7)), glm::vec2(ui.Dp(1))).ArrangeChildren());
}

void AlertGemsSelector::AlertItemClick(const GemFacade& gem) {
    PlaySFX(app, "confirm");
    // The handler runs before Close, so the dialog is still open for it.
    if (OnItemClick) OnItemClick(gem);
    if (dismissWhenClickAlert) Close();
}
