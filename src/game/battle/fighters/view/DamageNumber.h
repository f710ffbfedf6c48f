#pragma once
#include "game/battle/fighters/view/FighterLabels.h"

class Character;

enum class NumberType { HURT, HEAL, DOT, CRITICAL };  // DOT: by no blow, such as burns

// A number that rises beside a fighter for a second and goes along with it. The latest stands
// lowest: those before make room for it, also those of others close by.
class DamageNumber final : public Component {
public:
    // Every second one of a fighter stands farther out. Heals are told as negative numbers.
    DamageNumber(Object& object, const Character& character, int number, NumberType type,
                 bool isOdd);
    void LateUpdate() override;
    void OnDestroy() override;

private:
    void ResolveOverlaps();
    Box Bounds() const;  // of its digits, once it has been lifted

    FighterLabels& labels;
    const WeakRef<Rect> label;  // lent: it has a rim, and room for a number
    const WeakRef<const Character> character;
    const float height;                 // from which it starts
    const float lineHeight;             // units, as all that follow, and Area
    float width = 0, centerOffset = 0;  // of its digits, and their middle from the label's
    glm::vec2 delta;
    const float start;
    float targetLift = 0, currentLift = 0;  // by later ones: how far it shall go, and has gone
};
