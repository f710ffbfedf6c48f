#pragma once
#include "game/ui/view/UiKit.h"

// Rows of settings, from the top down; those of a group share a card.
//
//     SettingsRows rows(page);
//     rows.AddButton("credits", "制作名单", [this] { OpenCredits(app); });
//     rows.EndGroup();
class SettingsRows {
public:
    explicit SettingsRows(Rect& page);  // fills it, and scrolls when there is too much

    Rect& AddButton(const char* name, const char* text, std::function<void()> callback);
    // Only the switch itself hears fingers. It shows what is so: one for a value of the account
    // goes back when the game server refuses.
    void AddSwitch(const char* name, const char* text, std::function<bool()> isOn,
                   std::function<void(bool)> turn);
    void AddCentred(const char* name, const char* text, std::function<void()> callback);
    void EndGroup();

    Rect& AddText(const char* name, const std::string& text);  // one, small, below the last group

private:
    Rect& AddRow(const char* name, const char* text, Align align);

    const UiKit& ui;
    Rect& content;
    Rect* card = nullptr;
    float top = 1, rows = 0;  // units; rows of the card
};
