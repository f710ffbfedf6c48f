#include "game/battle/fighters/view/Slash.h"

#include <algorithm>

WeaponWeight WeightOf(int weapon) {
    static constexpr int light[] = {4, 9, 17, 20, 25}, heavy[] = {5, 8, 13, 16, 22, 24};
    if (std::ranges::count(light, weapon)) return WeaponWeight::Light;
    return std::ranges::count(heavy, weapon) ? WeaponWeight::Heavy : WeaponWeight::Medium;
}

Slash::Slash(Object& object, glm::vec3 colour, WeaponWeight weight)
    : Component(object), colour(colour), transform(object.Add<Transform>()), weight(weight) {
    AdjustHeight(false);
}

void Slash::AdjustHeight(bool isRiding) { transform.position.y = isRiding ? 1.8f : 0.7f; }

void Slash::Show(int stroke, float reach, float attackSpeed) {
    static constexpr const char* strokes[] = {"Slash", "SlashDown", "SlashBack"};
    static constexpr const char* weights[] = {"Light", "", "Heavy"};
    if (stroke < 0 || stroke > 5) stroke = 0;
    const std::string name = std::string(strokes[stroke % 3]) + weights[int(weight)];
    RunningEffect* effect = PlayEffect(object, name, {}, 0, reach);
    if (!effect) return;
    effect->moment.tint = colour;
    effect->speed = attackSpeed;
    running = *effect;
}

void Slash::Freeze(double seconds) {
    if (running) running->PauseFor(seconds);
}
