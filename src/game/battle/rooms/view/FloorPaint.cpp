#include "game/battle/rooms/view/FloorPaint.h"

#include <algorithm>
#include <queue>

using glm::ivec2, glm::vec2, glm::vec3;

static constexpr ivec2 steps[] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};

static vec2 MiddleOf(ivec2 cell) { return {3 * cell.x, -3 * cell.y}; }

FloorPaint::FloorPaint(const RoomDefinition& site, const RoomTheme& look)
    : site(site), theme(look) {
    if (look.way.strength > 0) FindPath();
}

static bool IsFree(const RoomDefinition& site, ivec2 cell) {
    const int code = site.grid.At(cell.x, cell.y);
    return code == Cell::Floor || code == Cell::StartP1 || code == Cell::StartP2 ||
           code == Cell::Door || (Cell::IsEnemy(code) && !site.HasNoFloor(code));
}

// Finds the shortest path from the first player's start to the door.
void FloorPaint::FindPath() {
    const PassGrid& grid = site.grid;
    const int width = grid.Width();
    std::vector<int> before(std::size_t(width) * grid.Height(), -1);
    std::queue<ivec2> open;
    for (int y = 0; y < grid.Height(); ++y)
        for (int x = 0; x < width; ++x)
            if (grid.At(x, y) == Cell::StartP1) open.push({x, y});
    if (open.empty()) return;
    const int start = open.front().y * width + open.front().x;
    before[start] = start;
    for (; !open.empty(); open.pop()) {
        const ivec2 at = open.front();
        if (grid.At(at.x, at.y) == Cell::Door) {
            for (int cell = at.y * width + at.x;; cell = before[cell]) {
                path.push_back(MiddleOf({cell % width, cell / width}));
                if (cell == start) return;
            }
        }
        for (const ivec2 step : steps) {
            const ivec2 next = at + step;
            if (!IsFree(site, next)) continue;
            int& from = before[next.y * width + next.x];
            if (from >= 0) continue;
            from = at.y * width + at.x;
            open.push(next);
        }
    }
}

// A smooth, irregular pattern with values from -1 to 1. `phase` selects different patterns.
static float Waves(vec2 p, float turn) {
    return std::sin(p.x + turn + std::sin(p.y * 0.7f + turn)) *
           std::sin(p.y * 0.9f - turn + std::sin(p.x * 0.6f - 2 * turn));
}

static float DistanceTo(vec2 p, vec2 a, vec2 b) {
    const vec2 along = b - a;
    const float share = glm::clamp(dot(p - a, along) / dot(along, along), 0.0f, 1.0f);
    return distance(p, a + along * share);
}

float FloorPaint::WearAt(vec2 place) const {
    float nearest = 3;
    for (std::size_t i = 1; i < path.size(); ++i)
        nearest = std::min(nearest, DistanceTo(place, path[i - 1], path[i]));
    return glm::smoothstep(1.25f, 0.35f, nearest + 0.3f * Waves(place * 1.7f, 1));
}

float FloorPaint::OcclusionAt(vec2 place) const {
    const ivec2 cell(glm::round(place / vec2(3, -3)));
    float hollow = 0;
    for (int dy = -1; dy <= 1; ++dy)
        for (int dx = -1; dx <= 1; ++dx) {
            const ivec2 at = cell + ivec2(dx, dy);
            const int code = site.grid.At(at.x, at.y);
            const vec2 away = abs(place - MiddleOf(at));
            // on these maps the water continues below a floating enemy
            const bool isOverLake = site.IsFloating(code) && !site.IsSquareMap();
            if (site.HasNoFloor(code) && !isOverLake)
                hollow = std::max(hollow,
                                  glm::smoothstep(1.1f, 0.0f, length(max(away - 1.5f, vec2(0)))));
            if (code == Cell::Obstacle)
                hollow = std::max(hollow, glm::smoothstep(1.7f, 0.6f, length(away)));
        }
    return hollow;
}

vec3 FloorPaint::ColourAt(vec3 place, vec3 colour) const {
    const vec2 spot(place.x, place.z);
    float turn = 0.5f;
    for (const RoomTheme::Tone& tone : theme.tones) {
        const float share = glm::smoothstep(-0.1f, 0.75f, Waves(spot / tone.size, turn));
        colour = mix(colour, tone.colour, share * tone.strength);
        turn += 1.9f;
    }
    if (!path.empty()) colour = mix(colour, theme.way.colour, WearAt(spot) * theme.way.strength);
    if (theme.ambientOcclusion > 0) colour *= 1 - theme.ambientOcclusion * OcclusionAt(spot);
    return colour;
}
