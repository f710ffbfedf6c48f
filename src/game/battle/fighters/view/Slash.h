#pragma once
#include "engine/screen/3d/RunningEffect.h"

// How heavy a weapon is, which affects its sounds and effects.
enum class WeaponWeight { Light, Medium, Heavy };
WeaponWeight GetWeaponWeight(int weaponId);

// The visual trail of a fighter's weapon during an attack. It is on a child object of the fighter.
class Slash final : public Component {
public:
    Slash(Object& object, glm::vec3 colour, WeaponWeight weaponWeight = WeaponWeight::Medium);

    void AdjustHeightForRiding(bool isRiding);

    // Shows the trail of one swing. `direction`: 0 is a swing from side to side, 1 from above, 2
    // from side to side in the opposite direction; 3 to 5 show the same trails as 0 to 2. `reach`
    // is the size, and `attackSpeed` the speed of the effect.
    void Show(int direction, float reach, float attackSpeed);
    void Freeze(double seconds);  // pauses the trail after a hit

    glm::vec3 colour;  // colour of the next trails

private:
    Transform& transform;
    const WeaponWeight weaponWeight;
    WeakRef<RunningEffect> slashEffect;
};
