#pragma once
#include <functional>
#include <random>

#include "engine/screen/3d/Model.h"
#include "game/battle/rooms/view/FloorPaint.h"

// Merges the motionless models of a room into blocks, grouped by how they are drawn. The material
// of a model's part decides: `ground` and `rug` receive shadows, `water` reflects, `far` casts no
// shadow. Walls cast none either. Large areas of `ground` and `water` get the colours of
// FloorPaint.
class RoomMesh {
public:
    // returns null if the piece has no model
    using ModelLoader = std::function<const Model*(const std::string& name)>;
    RoomMesh(const RoomDefinition& definition, const RoomTheme& theme, ModelLoader loadModel);

    void AddRoomPiece(const PlacedRoomPiece& placedPiece);

    // The merged models of the room, in blocks by position; some blocks are empty.
    std::vector<Model> floor;
    std::vector<Model> water;
    std::vector<Model> props;     // all models except floor, water and backdrop
    std::vector<Model> backdrop;  // distant scenery and walls, which cast no shadow

private:
    Mesh& GetModelBlockAt(std::vector<Model>& blocks, glm::vec3 position) const;
    void AddTile(const PlacedRoomPiece& placedPiece);
    void AddModel(const std::string& name, const glm::mat4& toWorld, bool isFar);
    void AddFloorTriangle(const Vertex* triangle, std::vector<Model>& blocks) const;
    void ScatterModels(glm::vec3 position);
    void AddEdgeModels(const PlacedRoomPiece& tile);
    float RandomFraction();  // 0 to 1

    const RoomDefinition& definition;
    const RoomTheme& theme;
    const FloorPaint floorPaint;
    const ModelLoader loadModel;
    std::mt19937 randomEngine;
    const int rows, columns;  // number of blocks
};
