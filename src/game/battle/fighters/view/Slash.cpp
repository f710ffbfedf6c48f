#include "game/battle/fighters/view/Slash.h"

#include <algorithm>

WeaponWeight GetWeaponWeight(int weaponId) {
    static constexpr int light[] = {4, 9, 17, 20, 25}, heavy[] = {5, 8, 13, 16, 22, 24};
    if (std::ranges::count(light, weaponId)) return WeaponWeight::Light;
    return std::ranges::count(heavy, weaponId) ? WeaponWeight::Heavy : WeaponWeight::Medium;
}

Slash::Slash(Object& object, glm::vec3 colour, WeaponWeight weaponWeight)
    : Component(object),
      colour(colour),
      transform(object.Add<Transform>()),
      weaponWeight(weaponWeight) {
    AdjustHeightForRiding(false);
}

void Slash::AdjustHeightForRiding(bool isRiding) { transform.position.y = isRiding ? 1.8f : 0.7f; }

void Slash::Show(int direction, float reach, float attackSpeed) {
    static constexpr const char* directionNames[] = {"Slash", "SlashDown", "SlashBack"};
    static constexpr const char* weightNames[] = {"Light", "", "Heavy"};
    if (direction < 0 || direction > 5) direction = 0;
    const std::string name =
        std::string(directionNames[direction % 3]) + weightNames[int(weaponWeight)];
    RunningEffect* effect = PlayEffect(object, name, {}, 0, reach);
    if (!effect) return;
    effect->effectState.tint = colour;
    effect->speed = attackSpeed;
    slashEffect = *effect;
}

void Slash::Freeze(double seconds) {
    if (slashEffect) slashEffect->PauseFor(seconds);
}
