#pragma once
#include "game/battle/fighters/view/FighterLabels.h"
#include "game/battle/fighters/view/LabelPlaces.h"

class Character;
class TalkBubble;
TalkBubble& ShowTalk(const Character& talker, const std::string& content);

// What somebody has just said, over its head. Who is out of sight speaks from the edge of the
// screen. Two who stand together speak side by side.
class TalkBubble final : public Component {
public:
    TalkBubble(Object& object, const Character& talker, const std::string& content);
    void LateUpdate() override;

private:
    void Follow();
    glm::vec3 Head() const;  // on the screen
    BubbleLayout ComputeLayout() const;
    TalkBubble* FindOtherBubble() const;

    const UiKit& ui;
    const ScreenArea screen;
    const WeakRef<const Character> talker;
    Rect &rect, &card, &tail;
};
