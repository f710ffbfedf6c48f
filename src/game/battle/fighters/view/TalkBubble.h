#pragma once
#include "game/battle/fighters/view/FighterLabels.h"
#include "game/battle/fighters/view/LabelLayout.h"

class Character;
class TalkBubble;
TalkBubble& ShowTalkBubble(const Character& talker, const std::string& content);

// A speech bubble above a fighter's head. If the fighter is not on the screen, the bubble is at the
// edge of the screen. Bubbles of two fighters who are close together are side by side.
class TalkBubble final : public Component {
public:
    TalkBubble(Object& object, const Character& talker, const std::string& content);
    void LateUpdate() override;

private:
    void UpdatePosition();
    // Returns the screen position of the point above the talker's head where the bubble is
    // attached.
    glm::vec3 GetHeadScreenPosition() const;
    BubbleLayout ComputeLayout() const;
    TalkBubble* FindOtherBubble() const;

    const UiKit& ui;
    const ScreenMeasurements screen;
    const WeakRef<const Character> talker;
    Rect &rect, &card, &tail;  // the whole bubble, its body and its tip
};
