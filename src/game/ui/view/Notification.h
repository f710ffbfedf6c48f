#pragma once
#include "game/ui/view/UiKit.h"

// A card that slides down from the top of the screen, with one button. It goes after three seconds,
// when it is flicked up, or with its button. Whoever opens it sets its fields at once.
class Notification : public Component {
public:
    explicit Notification(Object& object);
    void Start() override;

    std::string Image, Title, Description, ButtonText;
    std::function<void()> ButtonAction;
    std::function<void()> IgnoreAction;  // it went without its button
    double seconds = 3;                  // that it stays

private:
    void SlideDown();
    void SlideUp();
    void Slide(float top, std::function<void()> then);

    const UiKit& ui;
    Rect& holder;
    glm::vec2 dragged{0};  // by the finger that holds it
    Loop::TweenId slide = 0, hide = 0;
    bool isLeaving = false;
};
