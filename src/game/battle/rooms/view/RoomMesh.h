#pragma once
#include <functional>
#include <random>

#include "engine/screen/3d/Model.h"
#include "game/battle/rooms/view/FloorPaint.h"

// Merges the motionless models of a room into blocks, grouped by how they are drawn. The material
// of a model's part decides: `ground` receives shadows and is painted, `rug` receives shadows,
// `water` reflects, `far` casts no shadow.
class RoomMesh {
public:
    // returns null if the piece has no model
    using ModelLoader = std::function<const Model*(const std::string& name)>;
    RoomMesh(const RoomDefinition& site, const RoomTheme& look, ModelLoader load);

    void Add(const PlacedPiece& standing);

    std::vector<Model> floor, water, props, backdrop;  // the blocks; some are empty

private:
    Mesh& BlockAt(std::vector<Model>& blocks, glm::vec3 place) const;
    void AddTile(const PlacedPiece& standing);
    void AddModel(const std::string& name, const glm::mat4& world, bool isFar);
    void AddFloor(const Vertex* face, std::vector<Model>& blocks) const;
    void Scatter(glm::vec3 place);
    void AddFringe(const PlacedPiece& tile);
    float RandomFraction();  // 0 to 1

    const RoomDefinition& site;
    const RoomTheme& theme;
    const FloorPaint paint;
    const ModelLoader load;
    std::mt19937 dice;
    const int rows, columns;  // number of blocks
};
