#include "game/battle/fighters/view/Slash.h"

#include <algorithm>

Weight WeightOf(int weapon) {
    static constexpr int light[] = {4, 9, 17, 20, 25}, heavy[] = {5, 8, 13, 16, 22, 24};
    if (std::ranges::count(light, weapon)) return Weight::Light;
    return std::ranges::count(heavy, weapon) ? Weight::Heavy : Weight::Middling;
}

Slash::Slash(Object& object, glm::vec3 colour, Weight weight)
    : Component(object), colour(colour), place(object.Add<Transform>()), weight(weight) {
    Raise(false);
}

void Slash::Raise(bool isRiding) { place.position.y = isRiding ? 1.8f : 0.7f; }

void Slash::Show(int stroke, float reach, float attackSpeed) {
    static constexpr const char* strokes[] = {"Slash", "SlashDown", "SlashBack"};
    static constexpr const char* weights[] = {"Light", "", "Heavy"};
    if (stroke < 0 || stroke > 5) stroke = 0;
    const std::string name = std::string(strokes[stroke % 3]) + weights[int(weight)];
    RunningEffect* effect = PlayEffect(object, name, {}, 0, reach);
    if (!effect) return;
    effect->moment.tint = colour;
    effect->pace = attackSpeed;
    running = *effect;
}

void Slash::Freeze(double seconds) {
    if (running) running->Hold(seconds);
}
