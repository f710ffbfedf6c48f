#include "game/battle/run/view/BehindHud.h"

#include <algorithm>

#include "engine/screen/stage/Stage.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/kit/view/UiKit.h"

static Box OnScreen(const Character& enemy) {
    constexpr float bar = 4;  // units that it reaches aside, and up from the head
    const auto& ui = enemy.app.Get<UiKit>();
    const glm::ivec2 screen(ui.screenWidth, ui.screenHeight);
    const auto& camera = enemy.app.Get<Stage>().camera;
    const auto at = [&](glm::vec3 off) {
        return glm::vec2(camera.PointOnScreen(enemy.transform.WorldPosition() + off, screen));
    };
    const glm::vec2 foot = at({}), head = at({0, enemy.Height(), 0});
    const float body = std::abs(at({enemy.BodyRadius(), 0, 0}).x - foot.x);
    const float half = std::max(body, ui.Dp(bar));
    return {{head.x - half, foot.y - body / 2}, {head.x + half, head.y + ui.Dp(bar)}};
}

bool HasEnemyBehind(const Fighters& fighters, const Box& part) {
    return std::ranges::any_of(fighters.listEnemy, [&](const Ref<Character>& enemy) {
        return enemy && !enemy->IsDead() && !OnScreen(*enemy).Common(part).Empty();
    });
}
