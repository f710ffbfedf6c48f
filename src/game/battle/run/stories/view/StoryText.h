#pragma once
#include "game/ui/view/UiKit.h"

// A hint above the joystick.
class StoryText final : public Component {
public:
    explicit StoryText(Object& object);

    void Show(std::string content);
    void Hide();

    // Returns the first text on phones and the second on computers.
    static std::string ChooseForPlatform(std::string mobileText, std::string desktopText);

private:
    void Fade(float alpha, double seconds);

    Rect& rect;
    Label& text;
    Loop::TweenId fadeTween = 0;
};
