#pragma once
#include "engine/screen/3d/GpuModel.h"
#include "engine/screen/3d/Stage.h"
#include "game/battle/rooms/RoomPieces.h"
#include "game/battle/rooms/view/RoomThemes.h"

// Draws a room. Its motionless models are merged into blocks, which are skipped while they are out
// of sight. Animated pieces and endless effects are child objects. The view also sets the
// atmosphere of the stage.
class RoomView final : public Renderable {
public:
    RoomView(Object& object, const RoomDefinition& definition);  // throws ContentError

    void AddToFrame(VisibleObjects& frame) override;

    // The room is dark for `seconds`, then the light returns with an effect at `position`.
    void PlayFinalBossDeath(glm::vec3 position, double seconds);
    void DimRoom(double seconds);

    const RoomTheme& theme;

private:
    struct ModelBlock {
        GpuModel model;
        ModelInstance::Kind kind;
    };
    void AddAnimatedPiece(const PlacedRoomPiece& placedPiece,
                          std::shared_ptr<const GpuModel> model);
    void AddEffects(const PlacedRoomPiece& placedPiece);
    void AddAmbientEffects(const RoomDefinition& definition);
    void SetRoomBrightness(float brightness);

    std::vector<std::unique_ptr<const ModelBlock>> modelBlocks;
};
