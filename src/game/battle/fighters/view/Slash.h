#pragma once
#include "engine/screen/stage/RunningEffect.h"

// How a weapon feels in the hand.
enum class WeaponWeight { Light, Medium, Heavy };
WeaponWeight WeightOf(int weapon);  // by its id

// The trail of a fighter's weapon, on an object of its own below the fighter's. It is played anew
// for each stroke.
class Slash final : public Component {
public:
    Slash(Object& object, glm::vec3 colour, WeaponWeight weight = WeaponWeight::Medium);

    void AdjustHeight(bool isRiding);  // to where the blade is

    // The strokes: 0 from side to side, 1 from above, 2 back again; 3 to 5 are the same. It is as
    // large as the weapon's reach, and as quick as the attack.
    void Show(int stroke, float reach, float attackSpeed);
    void Freeze(double seconds);  // a hit holds it

    glm::vec3 colour;  // of the next strokes

private:
    Transform& transform;
    const WeaponWeight weight;
    WeakRef<RunningEffect> running;
};
