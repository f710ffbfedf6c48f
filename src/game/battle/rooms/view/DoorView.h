#pragma once
#include "engine/screen/stage/RunningEffect.h"
#include "game/battle/rooms/Door.h"

// The light in an open door, which shows players the way on.
class DoorView final : public Component {
public:
    explicit DoorView(Object& object);  // which has its Door already
    void Start() override;

private:
    void SetOpen(bool isOpen);

    Door& door;
    WeakRef<RunningEffect> light;
};
