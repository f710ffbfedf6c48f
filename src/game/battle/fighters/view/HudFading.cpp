#include "game/battle/fighters/view/HudFading.h"

#include <algorithm>

#include "engine/screen/3d/Stage.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/ui/view/UiKit.h"

static Box OnScreen(const Character& enemy) {
    // Size of the health bar above an enemy's head, in units. The health bar of a boss is
    // elsewhere.
    const float aside = enemy.IsBoss() ? 0 : 4, above = enemy.IsBoss() ? 0 : 2.7f;
    const auto& ui = enemy.app.Get<UiKit>();
    const glm::ivec2 screen(ui.screenWidth, ui.screenHeight);
    const auto& camera = enemy.app.Get<Stage>().camera;
    const auto at = [&](glm::vec3 off) {
        return glm::vec2(camera.PointOnScreen(enemy.transform.WorldPosition() + off, screen));
    };
    const glm::vec2 foot = at({}), head = at({0, enemy.Height(), 0});
    const float body = std::abs(at({enemy.BodyRadius(), 0, 0}).x - foot.x);
    const float half = std::max(body, ui.Dp(aside));
    return {{head.x - half, foot.y - body / 2}, {head.x + half, head.y + ui.Dp(above)}};
}

bool HasEnemyBehind(const Fighters& fighters, const Rect& part) {
    if (!part.object.IsActive() || part.alpha == 0) return false;
    const Box box = part.ScreenBox();
    const auto isBehind = [&](const WeakRef<Character>& enemy) {
        return enemy && !enemy->IsDead() && !OnScreen(*enemy).Intersection(box).IsEmpty();
    };
    if (!part.Graphics().empty()) return std::ranges::any_of(fighters.listEnemy, isBehind);
    return std::ranges::any_of(part.object.Children(), [&](const auto& child) {
        const Rect* rect = child->template Find<Rect>();
        return rect && HasEnemyBehind(fighters, *rect);
    });
}

void FadeOverEnemies(const Fighters& fighters, std::initializer_list<Rect*> elements,
                     float minAlpha) {
    static constexpr float fadesIn = 0.2f;
    const bool isOver = std::ranges::any_of(
        elements, [&](const Rect* part) { return HasEnemyBehind(fighters, *part); });
    for (Rect* part : elements) {
        const float step = static_cast<float>(part->app.loop.clock.Delta()) / fadesIn;
        part->alpha = std::clamp(part->alpha + (isOver ? -step : step), minAlpha, 1.0f);
    }
}
