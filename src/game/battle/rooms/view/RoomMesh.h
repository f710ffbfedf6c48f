#pragma once
#include <functional>
#include <random>

#include "engine/screen/stage/Model.h"
#include "game/battle/rooms/view/FloorPaint.h"

// Melts the still pieces of a room down to blocks, sorted by how they are drawn. The layers of a
// piece's model tell: `ground` takes shadows and is painted, `rug` takes shadows, `water` mirrors,
// `far` throws no shadow.
class RoomMesh {
public:
    using ModelLoader =
        std::function<const Model*(const std::string& name)>;  // null: nothing to see
    RoomMesh(const RoomDefinition& site, const RoomTheme& look, ModelLoader load);

    void Add(const PlacedPiece& standing);

    std::vector<Model> floor, water, props, backdrop;  // some may be empty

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
    const int rows, columns;  // of blocks
};
