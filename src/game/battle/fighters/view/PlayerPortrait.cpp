#include "game/battle/fighters/view/PlayerPortrait.h"

static DressedFigure& AddFigure(Object& object) {
    object.tag = "Player";  // who carries the weapon on the back
    return object.Add<DressedFigure>();
}

PlayerPortrait::PlayerPortrait(Object& object) : Component(object), figure(AddFigure(object)) {}

void PlayerPortrait::Update() {
    const double time = app.loop.clock.time;
    if (time < blinkAt) return;
    figure.Blink();
    blinkAt = time + 2.5 + 2 * std::abs(std::sin(time));  // never quite regular
}

void PlayerPortrait::Show(const StructUser& user) {
    if (!hasDressed) {
        hasDressed = true;
        if (!figure.Dress(user, {.inPortraitMode = true})) return;
    }
    if (object.name != "FriendPortrait") object.SetActive(true);
}
