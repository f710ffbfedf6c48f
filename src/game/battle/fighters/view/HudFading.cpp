#include "game/battle/fighters/view/HudFading.h"

#include <algorithm>

#include "engine/screen/3d/Stage.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/ui/view/UiKit.h"

static Box GetScreenBounds(const Character& enemy) {
    // Half the width of an enemy's health bar, and the distance from its head to the bar's upper
    // edge, in dp. 0 for bosses, whose bar is elsewhere.
    const float barHalfWidth = enemy.IsBoss() ? 0 : 4, barHeight = enemy.IsBoss() ? 0 : 2.7f;
    const auto& ui = enemy.app.Get<UiKit>();
    const glm::ivec2 screenSize(ui.screenWidth, ui.screenHeight);
    const auto& camera = enemy.app.Get<Stage>().camera;
    const auto toScreen = [&](glm::vec3 offset) {
        return glm::vec2(
            camera.ToScreenPoint(enemy.transform.WorldPosition() + offset, screenSize));
    };
    const glm::vec2 foot = toScreen({}), head = toScreen({0, enemy.GetHeight(), 0});
    const float body = std::abs(toScreen({enemy.GetBodyRadius(), 0, 0}).x - foot.x);
    const float halfWidth = std::max(body, ui.Dp(barHalfWidth));
    return {{head.x - halfWidth, foot.y - body / 2},
            {head.x + halfWidth, head.y + ui.Dp(barHeight)}};
}

bool HasEnemyBehind(const Fighters& fighters, const Rect& element) {
    if (!element.object.IsActive() || element.alpha == 0) return false;
    const Box box = element.GetScreenBox();
    const auto isBehind = [&](const WeakRef<Character>& enemy) {
        return enemy && !enemy->IsDead() && !GetScreenBounds(*enemy).Intersection(box).IsEmpty();
    };
    if (!element.Graphics().empty()) return std::ranges::any_of(fighters.listEnemy, isBehind);
    return std::ranges::any_of(element.object.Children(), [&](const auto& child) {
        const Rect* rect = child->template Find<Rect>();
        return rect && HasEnemyBehind(fighters, *rect);
    });
}

void FadeInFrontOfEnemies(const Fighters& fighters, std::initializer_list<Rect*> elements,
                          float minAlpha) {
    static constexpr float fadeSeconds = 0.2f;
    const bool hidesEnemy = std::ranges::any_of(
        elements, [&](const Rect* element) { return HasEnemyBehind(fighters, *element); });
    for (Rect* element : elements) {
        const float step = static_cast<float>(element->app.loop.clock.DeltaTime()) / fadeSeconds;
        element->alpha = std::clamp(element->alpha + (hidesEnemy ? -step : step), minAlpha, 1.0f);
    }
}
