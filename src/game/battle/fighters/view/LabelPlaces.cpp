#include "game/battle/fighters/view/LabelPlaces.h"

#include <algorithm>

#include "engine/core/Easing.h"

static constexpr float designWidth = 1242;

// Keeps to the lower bound where the upper one lies below it.
static float Clamped(float value, float least, float most) {
    return value < least ? least : std::max(least, std::min(value, most));
}

glm::vec3 UIFollowCharacter(const ScreenArea& screen, glm::vec3 character, glm::vec2 offset) {
    character += glm::vec3(offset * screen.width / designWidth, 0);
    if (!screen.isTall) character.y += 5 * screen.unit;
    return character;
}

glm::vec3 UIDirect2PlayerAndEdgeV2(const ScreenArea& screen, glm::vec3 talker, glm::vec2 offset,
                                   glm::vec2 size) {
    glm::vec3 place = UIFollowCharacter(screen, talker, offset);
    const float aside = screen.unit + size.x / 2;
    place.x = Clamped(place.x, aside, screen.width - aside);
    place.y = Clamped(place.y, screen.bottom + 30 * screen.unit,
                      screen.height - screen.top - 7 * screen.unit - size.y);
    return place;
}

glm::vec3 UIDirect2PlayerAndEdge(const ScreenArea& screen, glm::vec3 talker, glm::vec3 receiver,
                                 glm::vec2 offset, glm::vec2 size) {
    glm::vec3 place = UIFollowCharacter(screen, talker, offset);
    if (place.x >= size.x / 2 && place.x <= screen.width - size.x / 2 && place.y >= screen.bottom &&
        place.y <= screen.height - screen.top - size.y)
        return place;

    const float lowest = screen.bottom + 30 * screen.unit, highest = screen.height - screen.top;
    if (auto edge = SegmentRectIntersection(place, receiver, {0, lowest}, {screen.width, highest}))
        place = glm::vec3(place.x, edge->y, 0);
    const float aside = size.x / 2 + screen.unit;
    place.x = talker.x >= receiver.x ? screen.width - aside : aside;
    place.y = Clamped(place.y, lowest, highest - size.y - screen.unit);
    return place;
}

glm::vec3 UIGlide(glm::vec3 label, glm::vec3 place, float seconds) {
    return Slerp(label, place, seconds * 10);
}

static float Cross(glm::vec2 a, glm::vec2 b) { return a.x * b.y - a.y * b.x; }

std::optional<glm::vec2> SegmentIntersection(glm::vec2 p1, glm::vec2 p2, glm::vec2 t1,
                                             glm::vec2 t2) {
    const glm::vec2 way = p2 - p1, other = t2 - t1;
    const float slant = Cross(way, other);
    if (slant == 0) return {};
    const float share = Cross(t1 - p1, other) / slant, otherShare = Cross(t1 - p1, way) / slant;
    if (share < 0 || share > 1 || otherShare < 0 || otherShare > 1) return {};
    return p1 + share * way;
}

std::optional<glm::vec2> SegmentRectIntersection(glm::vec2 talker, glm::vec2 receiver,
                                                 glm::vec2 lowest, glm::vec2 highest) {
    if (talker.x == receiver.x) return {};
    const float side = talker.x < receiver.x ? lowest.x : highest.x;
    const glm::vec2 edges[][2] = {{{side, lowest.y}, {side, highest.y}},
                                  {lowest, {highest.x, lowest.y}},
                                  {{lowest.x, highest.y}, highest}};
    for (const auto& [start, end] : edges)
        if (auto point = SegmentIntersection(talker, receiver, start, end)) return point;
    return {};
}
