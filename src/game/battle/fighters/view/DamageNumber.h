#pragma once
#include "game/battle/fighters/view/FighterLabels.h"

class Character;

// DOT (damage over time): damage without a hit by a fighter, such as by burns or traps
enum class NumberType { HURT, HEAL, DOT, CRITICAL };

// A number that rises beside or above a fighter for one second and moves along with it. The latest
// number is the lowest: it pushes older ones up, including those of other fighters nearby.
class DamageNumber final : public Component {
public:
    // Every second number of a fighter has `isOdd` set and can be placed farther out. Healing is
    // passed as a negative number.
    DamageNumber(Object& object, const Character& character, int number, NumberType type,
                 bool isOdd);
    void LateUpdate() override;
    void OnDestroy() override;

private:
    void PushOlderNumbersUp();
    // Returns the screen area that the digits will cover when the number has risen by `targetLift`.
    Box GetScreenBounds() const;

    FighterLabels& labels;
    const WeakRef<Rect> label;  // belongs to a pool and is returned to it
    const WeakRef<const Character> character;
    const float anchorHeight;  // units above the ground; `offset` is relative to this height
    const float lineHeight;    // in dp of the screen, like all following values
    float width = 0;
    float centeringOffset = 0;  // distance of the digits' centre from the label's centre
    glm::vec2 offset;           // from the point at `anchorHeight`; y grows while the number rises
    const float initialOffsetY;
    float targetLift = 0, currentLift = 0;  // how far newer numbers push this one up
};
