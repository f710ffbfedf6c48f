#include "game/battle/fighters/view/LabelLayout.h"

#include <algorithm>

#include "engine/core/Easing.h"
#include "game/ui/view/UiKit.h"

// Like std::clamp, but returns `min` if `max` is smaller than `min`.
static float ClampToRange(float value, float min, float max) {
    return value < min ? min : std::max(min, std::min(value, max));
}

glm::vec3 ComputeLabelPosition(const ScreenMeasurements& screen, glm::vec3 characterPosition,
                               glm::vec2 offset) {
    characterPosition += glm::vec3(offset * screen.width / UiKit::gameWidth, 0);
    if (!screen.isTallScreen) characterPosition.y += 5 * screen.unit;
    return characterPosition;
}

glm::vec3 ComputeBubblePosition(const ScreenMeasurements& screen, glm::vec3 talkerPosition,
                                glm::vec2 offset, glm::vec2 size) {
    glm::vec3 position = ComputeLabelPosition(screen, talkerPosition, offset);
    const float minX = screen.unit + size.x / 2;
    position.x = ClampToRange(position.x, minX, screen.width - minX);
    position.y = ClampToRange(position.y, screen.bottomInset + 30 * screen.unit,
                              screen.height - screen.topInset - 7 * screen.unit - size.y);
    return position;
}

void SeparateBubbles(const ScreenMeasurements& screen, BubbleLayout& left, BubbleLayout& right) {
    const float minDistance = (left.size.x + right.size.x) / 2 + screen.unit;
    const float overlap = minDistance - (right.bubbleBottomCentre.x - left.bubbleBottomCentre.x);
    const bool isAtSameHeight =
        left.bubbleBottomCentre.y < right.bubbleBottomCentre.y + right.size.y &&
        right.bubbleBottomCentre.y < left.bubbleBottomCentre.y + left.size.y;
    if (!isAtSameHeight || overlap <= 0) return;
    const float minX = screen.unit + left.size.x / 2;
    const float maxX = screen.width - screen.unit - right.size.x / 2 - minDistance;
    left.bubbleBottomCentre.x = ClampToRange(left.bubbleBottomCentre.x - overlap / 2, minX, maxX);
    right.bubbleBottomCentre.x = left.bubbleBottomCentre.x + minDistance;
}

glm::vec3 SmoothLabelPosition(glm::vec3 current, glm::vec3 position, float seconds) {
    return Slerp(current, position, seconds * 10);
}
