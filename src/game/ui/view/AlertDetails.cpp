#include "game/ui/view/AlertDetails.h"

#include <algorithm>

#include "game/ui/view/ItemLink.h"

int AlertDetails::ShowAttributeColumns(const AttributeColumnLayout& columns) {
    if (!contentValue) {
        contentValue = &holder.AddChild("contentValue").Add<Label>();
        attributeChangesLabel = &holder.AddChild("contentChange").Add<Label>();
    }
    const auto lines = float(1 + std::ranges::count(textContentValue, '\n'));
    const float height = columns.line * lines;
    content->rect.Place(columns.namesColumnWidth, height, columns.x + columns.namesColumnIndent,
                        columns.top);
    contentValue->rect.Place(columns.valuesColumnWidth, height,
                             43 - columns.x - columns.valuesColumnWidth, columns.top);
    attributeChangesLabel->rect.Place(columns.x - 1, height, 43.8f - columns.x, columns.top);
    content->text = stringContent;
    contentValue->text = textContentValue;
    attributeChangesLabel->text = attributeChangesText;
    for (Label* column : {content, contentValue, attributeChangesLabel}) {
        column->style = ui.Font(15, UiKit::black);
        column->spacing = {ui.Dp(columns.lineSpacing), ui.Dp(columns.lineSpacing)};
        column->verticalAlign = 0;
        column->rect.onClick = [this, column](const TouchEvent& touch) {
            OpenItemLink(app, column->FindLinkAt(touch.position), OnGemCommand);
        };
    }
    contentValue->style.align = Align::Right;
    return int(lines);
}

float AlertDetails::SetStory(const std::string& text, float y) {
    if (!story) {
        Rect& box = holder.AddChild("contentStory");
        box.Add<Image>("corner", UiKit::page);
        story = &box.AddChild("text").Add<Label>("", ui.Font(14, UiKit::black));
        story->spacing = {ui.Dp(0.7f), ui.Dp(0.7f)};
    }
    Rect& box = *story->rect.parent;
    box.SetVisible(!text.empty());
    if (text.empty()) return y;
    story->text = text;
    const float height = story->GetTextSize(ui.Dp(31)).y / ui.unit;
    box.Place(35, height + 4, 4, y);
    story->rect.Place(31, height, 2, 2);
    return y + height + 6;
}
