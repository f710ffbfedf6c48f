#pragma once
#include "game/ui/view/UiKit.h"

// A card with one button that slides down from the top of the screen. It closes when the time
// `seconds` is over, when it is swiped up, or when its button is tapped. Callers set its fields
// right after opening it.
class Notification : public Component {
public:
    explicit Notification(Object& object);
    void Start() override;

    std::string Image, Title, Description, ButtonText;
    std::function<void()> ButtonAction;
    // called when the notification slides away without a tap on its button
    std::function<void()> onNotificationIgnored;
    double seconds = 3;

private:
    void SlideDown();
    void SlideUp();
    void SlideNotificationTo(float top, std::function<void()> then);

    const UiKit& ui;
    Rect& notificationCard;
    glm::vec2 dragDistance{0};
    Loop::TweenId slideTween = 0, hideTimer = 0;
    bool isClosing = false;
};
