#include "game/battle/fighters/view/FighterLabels.h"

#include "engine/screen/Window.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/view/LabelLayout.h"

FighterLabels::FighterLabels(Object& object)
    : Component(object),
      rect(GetOrAddRect(object)),
      enemyLayer(rect.AddChild("enemies")),
      playerLayer(rect.AddChild("players")),
      numberLayer(rect.AddChild("numbers")),
      ownPlayerLayer(rect.AddChild("own")),
      pools(app.ProvideIn<GameObjectPoolManager>(numberLayer.object)),
      ui(app.Get<UiKit>()),
      camera(app.Get<CameraManager>()),
      stage(app.Get<Stage>()) {
    app.Get<Window>().size.Watch(*this, [this](glm::vec2 size) {
        for (Rect* layer : {&rect, &enemyLayer, &playerLayer, &numberLayer, &ownPlayerLayer})
            layer->setTransform(size.x, size.y, 0, 0);
    });
    rect.acceptsTouches = false;
}

void FighterLabels::Place(Rect& label, const Character& fighter, float height, glm::vec2 offset,
                          bool isSmoothed) const {
    const glm::vec2 screenSize(ui.screenWidth, ui.screenHeight), topLeft(0, screenSize.y);
    const glm::vec3 point = fighter.transform.WorldPosition() + glm::vec3(0, height, 0);
    glm::vec3 position(
        glm::vec2(stage.camera.ToScreenPoint(point, glm::ivec2(screenSize))) + ui.unit * offset, 0);
    if (isSmoothed && camera.IsFollowing(fighter))
        position = SmoothLabelPosition(glm::vec3(label.position + topLeft, 0), position,
                                       static_cast<float>(app.loop.clock.DeltaTime()));
    label.position = glm::vec2(position) - topLeft;
}
