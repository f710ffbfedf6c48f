#pragma once
#include "game/ui/view/UiKit.h"

// One of the three buttons at the top of the home screen. It shows a progress bar or, once the
// player has a new level or can claim a reward, a coloured button that says so.
class HomeButton : public Component {
public:
    enum class TypeHomeButton { LEVEL, TASK, GIFT };

    HomeButton(Object& object, TypeHomeButton type, const char* icon);

    void SetFull();  // shows the coloured button
    // Shows the progress towards the next reward. `percent` is a fraction from 0 to 1. `count` is a
    // text to the right of the title.
    void SetNotFull(const std::string& contentTitle, float percent, const std::string& count = "");
    void AddAnim(float percent, std::function<void()> callback);  // fills the bar up to `percent`

    Rect& holder;
    Rect& image;

private:
    struct Style;
    static const Style styles[];
    void SetButtonProgress(float percent);

    const UiKit& ui;
    const Style& style;
    Image& background;
    UiButton& button;
    Rect &titleRect, &progressHolder, &progress;
    Label& title;
    Label& counterLabel;  // such as "2/3" for the wins towards a chest
    float shownProgress = 0;
};
