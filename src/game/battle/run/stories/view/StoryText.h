#pragma once
#include "game/kit/view/UiKit.h"

// A line of advice that lies over the battle, above the stick, and blocks nothing.
class StoryText final : public Component {
public:
    explicit StoryText(Object& object);

    void Show(std::string content);
    void Hide();

    // How one walks here.
    static std::string ChooseForPlatform(std::string mobileText, std::string desktopText);

private:
    void Fade(float alpha, double seconds);

    Rect& rect;
    Label& text;
    Loop::TweenId fadeTween = 0;
};
