#pragma once
#include "engine/core/Pools.h"
#include "game/battle/rooms/view/CameraManager.h"
#include "game/ui/view/UiKit.h"

class Character;

// Screen layers for health bars and damage numbers. They are below the rest of the battle's
// interface.
class FighterLabels final : public Component {
public:
    explicit FighterLabels(Object& object);

    // Places the centre of a label at `offset` dp from the screen position of a point above the
    // fighter. `height` is the height of that point. If `isSmoothed` is true, the label follows
    // with a slight delay, but only for the player whom the camera follows.
    void Place(Rect& label, const Character& fighter, float height, glm::vec2 offset,
               bool isSmoothed) const;

    bool AreLabelsShown() const { return rect.object.IsSelfActive(); }

    Rect& rect;
    Rect &enemyLayer, &playerLayer, &numberLayer, &ownPlayerLayer;  // the last one is on top
    GameObjectPoolManager& pools;  // pools for objects in `numberLayer`

private:
    const UiKit& ui;
    const CameraManager& camera;
    const Stage& stage;
};
