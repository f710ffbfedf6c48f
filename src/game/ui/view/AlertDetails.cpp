#include "game/ui/view/AlertDetails.h"

#include <algorithm>

#include "game/ui/view/ItemLink.h"

int AlertDetails::ShowColumns(const Columns& columns) {
    if (!contentValue) {
        contentValue = &holder.AddChild("contentValue").Add<Label>();
        changeLabel = &holder.AddChild("contentChange").Add<Label>();
    }
    const auto lines = float(1 + std::ranges::count(textContentValue, '\n'));
    const float height = columns.line * lines;
    content->rect.Place(columns.namesWidth, height, columns.x + columns.namesIndent, columns.top);
    contentValue->rect.Place(columns.valuesWidth, height, 43 - columns.x - columns.valuesWidth,
                             columns.top);
    changeLabel->rect.Place(columns.x - 1, height, 43.8f - columns.x, columns.top);
    content->text = stringContent;
    contentValue->text = textContentValue;
    changeLabel->text = changeLabelText;
    for (Label* column : {content, contentValue, changeLabel}) {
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
