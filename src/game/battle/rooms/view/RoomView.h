#pragma once
#include "engine/screen/stage/Models.h"
#include "engine/screen/stage/Stage.h"
#include "game/battle/rooms/RoomPieces.h"
#include "game/battle/rooms/view/RoomLooks.h"

// The picture of a room: its planned pieces, merged into a few dozen blocks that are skipped while
// they are out of sight. Pieces that move, and the room's lasting effects, are objects below its
// own. It gives the stage the mood of the map.
class RoomView final : public Renderable {
public:
    RoomView(Object& object, const RoomDefinition& site);  // throws ContentError

    void Show(StageFrame& frame) override;

    // To its last boss's fall: for so many seconds it is dark, then the light comes back.
    void PlayFinalBossDeath(glm::vec3 place, double seconds);
    void Dim(double seconds);  // somebody is coming

    const RoomTheme& theme;

private:
    struct Block {
        GpuModel shape;
        ModelInstance::Kind kind;
    };
    void AddMoving(const PlacedPiece& standing, std::shared_ptr<const GpuModel> shape);
    void AddEffects(const PlacedPiece& standing);
    void AddAmbientEffects(const RoomDefinition& site);
    void SetBrightness(float strength);

    std::vector<std::unique_ptr<const Block>> blocks;
};
