#pragma once
#include "game/battle/fighters/view/FighterLabels.h"

enum class NumberType { HURT, HEAL, DOT, CRITICAL };  // DOT: by no blow, such as burns

// A number that rises beside a fighter for a second and goes along with it.
class DamageNumber final : public Component {
public:
    // Every second one of a fighter stands farther out, so that none covers the one before. Heals
    // are told as negative numbers.
    DamageNumber(Object& object, const Character& character, int number, NumberType type,
                 bool isOdd);
    void LateUpdate() override;

private:
    const FighterLabels& labels;
    const Ref<const Character> character;
    const float height;  // from which it starts
    glm::vec2 delta;     // units
};
