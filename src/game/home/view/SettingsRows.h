#pragma once
#include "game/ui/view/UiKit.h"

// Builds the rows of a settings screen from top to bottom. The rows of a group share a card.
//
//     SettingsRows rows(page);
//     rows.AddButton("credits", "制作名单", [this] { OpenCreditsScreen(app); });
//     rows.EndRowGroup();
class SettingsRows {
public:
    explicit SettingsRows(Rect& page);  // fills the page, which scrolls if there are too many rows

    Rect& AddButton(const char* name, const char* text, std::function<void()> callback);
    // Only the switch reacts to taps, not the whole row. It always shows what `isOn` returns.
    void AddSwitch(const char* name, const char* text, std::function<bool()> isOn,
                   std::function<void(bool)> onChange);
    void AddCentredButton(const char* name, const char* text, std::function<void()> callback);
    void EndRowGroup();

    // a line of small text below the last group
    Rect& AddSettingsText(const char* name, const std::string& text);

private:
    Rect& AddRow(const char* name, const char* text, Align align);

    const UiKit& ui;
    Rect& content;
    Rect* card = nullptr;  // background of the current group of rows
    float nextRowTop = 1;  // top of `card`, or of the next one if it is null, in layout units
    float rowCount = 0;    // rows of the current card
};
