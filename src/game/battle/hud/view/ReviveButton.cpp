#include "game/battle/hud/view/ReviveButton.h"

#include "engine/screen/3d/Stage.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Revival.h"

ReviveButton::ReviveButton(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      fighters(app.Get<Fighters>()),
      rect(GetOrAddRect(object)) {
    rect.setTransform(ui.Dp(13), ui.Dp(5), 0, 0);
    ui.Button(rect, "唤醒", ButtonType::Green, 18);
    rect.onClick = [this] {
        if (Player* me = fighters.Me()) me->revival.ReviveClient();
    };
}

void ReviveButton::Update() {
    const Player* me = fighters.Me();
    const bool canRevive = me && me->revival.FindRevivableCompanion();
    rect.alpha = canRevive;
    rect.acceptsTouches = canRevive;
    if (canRevive)
        MoveButtonAbove(me->transform.WorldPosition() + glm::vec3(0, me->GetHeight() + 0.5f, 0));
}

void ReviveButton::MoveButtonAbove(glm::vec3 worldPosition) {
    const glm::ivec2 screen(ui.screenWidth, ui.screenHeight);
    const glm::vec2 screenPosition(app.Get<Stage>().camera.ToScreenPoint(worldPosition, screen));
    const Box parentBox = GetOrAddRect(*object.parent).GetScreenBox();
    rect.setTransform(rect.size.x, rect.size.y,
                      screenPosition.x - rect.size.x / 2 - parentBox.min.x,
                      parentBox.max.y - screenPosition.y - rect.size.y);
}
