#include "game/battle/fighters/view/LabelLayout.h"

#include <algorithm>

#include "engine/core/Easing.h"
#include "game/ui/view/UiKit.h"

// Like std::clamp, but returns `min` if `max` is smaller than `min`.
static float Clamped(float value, float least, float most) {
    return value < least ? least : std::max(least, std::min(value, most));
}

glm::vec3 ComputeLabelPosition(const ScreenArea& screen, glm::vec3 character, glm::vec2 offset) {
    character += glm::vec3(offset * screen.width / UiKit::gameWidth, 0);
    if (!screen.isTall) character.y += 5 * screen.unit;
    return character;
}

glm::vec3 ComputeBubblePosition(const ScreenArea& screen, glm::vec3 talker, glm::vec2 offset,
                                glm::vec2 size) {
    glm::vec3 place = ComputeLabelPosition(screen, talker, offset);
    const float aside = screen.unit + size.x / 2;
    place.x = Clamped(place.x, aside, screen.width - aside);
    place.y = Clamped(place.y, screen.bottomInset + 30 * screen.unit,
                      screen.height - screen.topInset - 7 * screen.unit - size.y);
    return place;
}

void SeparateBubbles(const ScreenArea& screen, BubbleLayout& left, BubbleLayout& right) {
    const float between = (left.size.x + right.size.x) / 2 + screen.unit;
    const float missing = between - (right.foot.x - left.foot.x);
    const bool isBeside =
        left.foot.y < right.foot.y + right.size.y && right.foot.y < left.foot.y + left.size.y;
    if (!isBeside || missing <= 0) return;
    const float least = screen.unit + left.size.x / 2;
    const float most = screen.width - screen.unit - right.size.x / 2 - between;
    left.foot.x = Clamped(left.foot.x - missing / 2, least, most);
    right.foot.x = left.foot.x + between;
}

glm::vec3 SmoothLabelPosition(glm::vec3 label, glm::vec3 place, float seconds) {
    return Slerp(label, place, seconds * 10);
}
