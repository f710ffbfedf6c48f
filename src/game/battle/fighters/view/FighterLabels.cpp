#include "game/battle/fighters/view/FighterLabels.h"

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
    for (Rect* layer : {&rect, &enemyLayer, &playerLayer, &numberLayer, &ownPlayerLayer})
        layer->setTransform(ui.screenWidth, ui.screenHeight, 0, 0);
    rect.takesTouch = false;
}

void FighterLabels::Place(Rect& label, const Character& fighter, float height, glm::vec2 offset,
                          bool glides) const {
    const glm::vec2 screen(ui.screenWidth, ui.screenHeight), corner(0, screen.y);
    const glm::vec3 point = fighter.transform.WorldPosition() + glm::vec3(0, height, 0);
    glm::vec3 place(
        glm::vec2(stage.camera.PointOnScreen(point, glm::ivec2(screen))) + ui.unit * offset, 0);
    if (glides && camera.Follows(fighter))
        place = SmoothLabelPosition(glm::vec3(label.position + corner, 0), place,
                                    static_cast<float>(app.loop.clock.Delta()));
    label.position = glm::vec2(place) - corner;
}
