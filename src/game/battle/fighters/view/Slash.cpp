#include "game/battle/fighters/view/Slash.h"

#include <algorithm>

#include "game/battle/run/BattleData.h"

static constexpr float darker = 0.8f;
static constexpr glm::vec3 ice(0.42f, 0.66f, 0.98f);  // what is white elsewhere

static glm::vec3 OnSnow(glm::vec3 colour) {
    const float least = std::min({colour.r, colour.g, colour.b});
    return least > 0.8f ? ice : colour * colour * darker;
}

Weight WeightOf(int weapon) {
    static constexpr int light[] = {4, 9, 17, 20, 25}, heavy[] = {5, 8, 13, 16, 22, 24};
    if (std::ranges::count(light, weapon)) return Weight::Light;
    return std::ranges::count(heavy, weapon) ? Weight::Heavy : Weight::Middling;
}

Slash::Slash(Object& object, glm::vec3 colour, Weight weight)
    : Component(object),
      colour(colour),
      place(object.Add<Transform>()),
      weight(weight),
      isOnSnow(app.Get<BattleData>().IsMap(2) || app.Get<BattleData>().IsMap(6)) {
    Raise(false);
}

void Slash::Raise(bool isRiding) { place.position.y = isRiding ? 1.8f : 0.7f; }

void Slash::Show(int stroke, float reach, float attackSpeed) {
    static constexpr const char* strokes[] = {"Slash", "SlashDown", "SlashBack"};
    static constexpr const char* weights[] = {"Light", "", "Heavy"};
    if (stroke < 0 || stroke > 5) stroke = 0;
    const std::string name = std::string(strokes[stroke % 3]) + weights[int(weight)];
    RunningEffect* effect = PlayEffect(object, name + (isOnSnow ? "Snow" : ""), {}, 0, reach);
    if (!effect) return;
    effect->moment.tint = isOnSnow ? OnSnow(colour) : colour;
    effect->pace = attackSpeed;
    running = *effect;
}

// The first of several hits decides for how long.
void Slash::Freeze(double seconds) {
    if (!running || running->pace == 0) return;
    const float pace = std::exchange(running->pace, 0.0f);
    app.loop.Delay(*running, seconds, [effect = running.Get(), pace] { effect->pace = pace; });
}
