/*
 * Lays out the alert from top to bottom: attribute columns, story, buttons. Each part starts below
 * the one before it, so the height follows the amount of text. Start reads the texts and
 * `detailMode` once, so they must be set before it runs.
 */
#include "game/equipment/view/AlertGem4Replace.h"

AlertGem4Replace::AlertGem4Replace(Object& object) : AlertDetails(object) {
    showCloseButton = true;
    dismissWhenClickAlert = false;
}

void AlertGem4Replace::Start() {
    AlertDetails::Start();
    button->SetVisible(false);
    const int lines = ShowAttributeColumns({.x = 12.5f,
                                            .namesColumnWidth = 12,
                                            .valuesColumnWidth = 12,
                                            .top = 17.5f,
                                            .line = 3,
                                            .lineSpacing = 0.7f});
    const bool hasStory = !textStory.empty() && textStory != "0";
    // Four attribute lines put the story at 19.5 + 3 * 4 = 31.5. The buttons go to the position
    // that SetStory returns.
    const float y = SetStory(hasStory ? "＊" + textStory : "", 19.5f + 3 * float(lines));

    const auto add = [&](const char* name, const std::string& text, float left, ButtonType type,
                         std::function<void()>& call) {
        Rect& rect = holder.AddChild(name).Place(15, 5, left, y);
        ui.Button(rect, text, type);
        // Refers to the member itself, so a handler that is assigned after Start is still called.
        rect.onClick = [&call] {
            if (call) call();
        };
    };
    if (!detailMode) add("buttonUnInlay", textButtonUnInlay, 6, ButtonType::Red, OnClickUnInlay);
    // A single button at 14 has its center at 21.5, which is also the center of the pair from 6 to
    // 37.
    add("buttonReInlay", textButtonReInlay, detailMode ? 14 : 22, ButtonType::Blue, OnClickReInlay);
    SetHeight(y + 9);
}
