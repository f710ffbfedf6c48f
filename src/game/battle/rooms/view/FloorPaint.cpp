#include "game/battle/rooms/view/FloorPaint.h"

#include <algorithm>
#include <queue>

using glm::ivec2, glm::vec2, glm::vec3;

static constexpr ivec2 neighbourOffsets[] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};

static vec2 GetCellCentre(ivec2 cell) { return {3 * cell.x, -3 * cell.y}; }

FloorPaint::FloorPaint(const RoomDefinition& definition, const RoomTheme& theme)
    : definition(definition), theme(theme) {
    if (theme.path.tintStrength > 0) FindPathToDoor();
}

static bool IsWalkable(const RoomDefinition& definition, ivec2 cell) {
    const int code = definition.grid.GetCellCode(cell.x, cell.y);
    return code == Cell::Floor || code == Cell::StartP1 || code == Cell::StartP2 ||
           code == Cell::Door || (Cell::IsEnemy(code) && !definition.IsCellWithoutFloor(code));
}

// Finds the shortest path from the first player's start to the door.
void FloorPaint::FindPathToDoor() {
    const PassGrid& grid = definition.grid;
    const int width = grid.GetColumnCount();
    std::vector<int> previousCell(std::size_t(width) * grid.GetRowCount(), -1);
    std::queue<ivec2> openCells;
    for (int y = 0; y < grid.GetRowCount(); ++y)
        for (int x = 0; x < width; ++x)
            if (grid.GetCellCode(x, y) == Cell::StartP1) openCells.push({x, y});
    if (openCells.empty()) return;
    const int start = openCells.front().y * width + openCells.front().x;
    previousCell[start] = start;
    for (; !openCells.empty(); openCells.pop()) {
        const ivec2 current = openCells.front();
        if (grid.GetCellCode(current.x, current.y) == Cell::Door) {
            for (int cell = current.y * width + current.x;; cell = previousCell[cell]) {
                path.push_back(GetCellCentre({cell % width, cell / width}));
                if (cell == start) return;
            }
        }
        for (const ivec2 neighbourOffset : neighbourOffsets) {
            const ivec2 neighbour = current + neighbourOffset;
            if (!IsWalkable(definition, neighbour)) continue;
            int& previous = previousCell[neighbour.y * width + neighbour.x];
            if (previous >= 0) continue;
            previous = current.y * width + current.x;
            openCells.push(neighbour);
        }
    }
}

// A smooth, irregular pattern with values from -1 to 1. `phase` selects different patterns.
static float GetWavePattern(vec2 p, float phase) {
    return std::sin(p.x + phase + std::sin(p.y * 0.7f + phase)) *
           std::sin(p.y * 0.9f - phase + std::sin(p.x * 0.6f - 2 * phase));
}

static float DistanceToSegment(vec2 p, vec2 a, vec2 b) {
    const vec2 along = b - a;
    const float fraction = glm::clamp(dot(p - a, along) / dot(along, along), 0.0f, 1.0f);
    return distance(p, a + along * fraction);
}

float FloorPaint::GetPathStrengthAt(vec2 position) const {
    float nearest = 3;
    for (std::size_t i = 1; i < path.size(); ++i)
        nearest = std::min(nearest, DistanceToSegment(position, path[i - 1], path[i]));
    return glm::smoothstep(1.25f, 0.35f, nearest + 0.3f * GetWavePattern(position * 1.7f, 1));
}

float FloorPaint::GetOcclusionAt(vec2 position) const {
    const ivec2 cell(glm::round(position / vec2(3, -3)));
    float occlusion = 0;
    for (int dy = -1; dy <= 1; ++dy)
        for (int dx = -1; dx <= 1; ++dx) {
            const ivec2 neighbour = cell + ivec2(dx, dy);
            const int code = definition.grid.GetCellCode(neighbour.x, neighbour.y);
            const vec2 distanceToCentre = abs(position - GetCellCentre(neighbour));
            // on maps that are not built of square tiles, water continues below a floating enemy
            const bool isOverLake = definition.IsFloatingCell(code) && !definition.IsSquareMap();
            if (definition.IsCellWithoutFloor(code) && !isOverLake)
                occlusion = std::max(
                    occlusion,
                    glm::smoothstep(1.1f, 0.0f, length(max(distanceToCentre - 1.5f, vec2(0)))));
            if (code == Cell::Obstacle)
                occlusion =
                    std::max(occlusion, glm::smoothstep(1.7f, 0.6f, length(distanceToCentre)));
        }
    return occlusion;
}

vec3 FloorPaint::GetFloorColourAt(vec3 position, vec3 colour) const {
    const vec2 point(position.x, position.z);
    float phase = 0.5f;
    for (const RoomTheme::FloorTint& tone : theme.floorTints) {
        const float visibility =
            glm::smoothstep(-0.1f, 0.75f, GetWavePattern(point / tone.size, phase));
        colour = mix(colour, tone.colour, visibility * tone.tintStrength);
        phase += 1.9f;
    }
    if (!path.empty())
        colour = mix(colour, theme.path.colour, GetPathStrengthAt(point) * theme.path.tintStrength);
    if (theme.ambientOcclusion > 0) colour *= 1 - theme.ambientOcclusion * GetOcclusionAt(point);
    return colour;
}
