#pragma once
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/view/FighterLabels.h"

// What somebody has just said, over its head. Who is out of sight speaks from the edge of the
// screen.
class TalkBubble final : public Component {
public:
    TalkBubble(Object& object, const Character& talker, const std::string& content);
    void LateUpdate() override;

private:
    void Follow();

    const FighterLabels& labels;
    const UiKit& ui;
    const Ref<const Character> talker;
    Rect& rect;
    Rect& tail;
};
