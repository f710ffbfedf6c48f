#pragma once
#include "engine/screen/canvas/TouchLayer.h"
#include "game/ui/view/UiKit.h"

// A panel of emojis to send to the companion. For owners of a season card, the player's character
// also acts out the first four.
class EmojiBattle final : public Component {
public:
    explicit EmojiBattle(Object& object);

private:
    void SendEmoji(int emoji);
    void Hide();

    UiKit& ui;
    Rect& rect;
    TouchLayer layer{app};
    bool isClosing = false;
};
