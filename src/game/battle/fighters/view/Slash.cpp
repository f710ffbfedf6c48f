#include "game/battle/fighters/view/Slash.h"

Slash::Slash(Object& object, glm::vec3 colour) : Component(object), colour(colour) {}

void Slash::Show(int stroke, float reach, float attackSpeed) {
    static constexpr const char* strokes[] = {"Slash", "SlashDown", "SlashBack"};
    if (stroke < 0 || stroke > 5) stroke = 0;
    RunningEffect* effect = PlayEffect(object, strokes[stroke % 3], {}, 0, reach);
    if (!effect) return;
    effect->moment.tint = colour;
    effect->pace = attackSpeed;
    running = *effect;
}

void Slash::Freeze(double seconds) {
    if (!running || running->pace == 0) return;
    const float pace = std::exchange(running->pace, 0.0f);
    app.loop.Delay(*running, seconds, [effect = running.Get(), pace] { effect->pace = pace; });
}
