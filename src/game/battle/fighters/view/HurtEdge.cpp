#include "game/battle/fighters/view/HurtEdge.h"

#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"

static constexpr float seconds = 0.45f;

HurtEdge::HurtEdge(Object& object, const Player& me)
    : Component(object), me(me), rect(RectOf(object)) {
    const auto& ui = app.Get<UiKit>();
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0).Add<Image>("hurtEdge");
    rect.takesTouch = false;
    rect.alpha = 0;
    me.fighters.struck.Listen(*this, [this](const Blow& blow) {
        if (&blow.defender == this->me.Get()) hurtAt = app.loop.clock.time;
    });
}

void HurtEdge::Update() {
    if (!me) return object.Destroy();
    const float passed = static_cast<float>(app.loop.clock.time - hurtAt) / seconds;
    rect.alpha = std::max(0.0f, 1 - passed * passed);
}
