#pragma once
#include "engine/core/Pools.h"
#include "game/battle/rooms/view/CameraManager.h"
#include "game/kit/view/UiKit.h"

class Character;

// Where bars and numbers go along with fighters over the screen. All else that lies over a battle
// covers them.
class FighterLabels final : public Component {
public:
    explicit FighterLabels(Object& object);

    // Puts the middle of a label beside a fighter: so many units from the point at that height. One
    // that glides lags a little behind the player whom the camera follows.
    void Place(Rect& label, const Character& fighter, float height, glm::vec2 offset,
               bool glides) const;

    bool AreShown() const { return rect.object.IsSelfActive(); }  // recordings go without

    Rect& rect;
    Rect &enemyLayer, &playerLayer, &numberLayer, &ownPlayerLayer;  // what counts most lies on top
    GameObjectPoolManager& pools;  // of what is shown among the numbers

private:
    const UiKit& ui;
    const CameraManager& camera;
    const Stage& stage;
};
