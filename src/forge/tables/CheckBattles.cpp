#include <map>
#include <sstream>

#include "forge/tables/CheckedTable.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/data/NPCs.h"

namespace {

using Monsters = std::vector<MonsterData>;

std::ptrdiff_t CountCells(const PassGrid& room, std::int32_t code) {
    std::ptrdiff_t count = 0;
    for (const auto& row : room.rows) count += std::ranges::count(row, code);
    return count;
}

// Returns the ids of the enemies in the room's grid, without those that are chosen at random.
std::set<std::int32_t> FindPlacedEnemies(const PassGrid& room) {
    std::set<std::int32_t> ids;
    for (const auto& row : room.rows)
        for (std::int32_t code : row)
            if (Cell::IsEnemy(code)) ids.insert(code);
    return ids;
}

// Returns whether the room contains a boss of the given kind. If `isPlayer` is true, this is a boss
// that fights with the equipment of a real player, otherwise any other boss.
bool HasBoss(const PassGrid& room, const Monsters& monsters, bool isPlayer) {
    return std::ranges::any_of(monsters, [&](const MonsterData& row) {
        return row.IsBoss() && (row.melee == MonsterRole::PLAYERBOSS) == isPlayer &&
               CountCells(room, row.id) > 0;
    });
}

Monsters CheckMonsters(const std::filesystem::path& folder, const PassGrids& grids,
                       Faults& faults) {
    CheckedTable<MonsterData> monsters(folder, "Monster", faults);
    monsters.ExpectUniqueRowIds();
    for (const auto& [map, rooms] : grids.Maps())
        for (const auto& [number, room] : rooms) monsters.RequireRowIds(FindPlacedEnemies(room));

    for (const MonsterData& row : monsters.rows)
        monsters.Expect(row.hp > 0 && row.attack > 0, row, "HP, Attack", "must be above 0");
    for (int map = 1; map <= 5; ++map)
        for (const MonsterRole role : {MonsterRole::RANGED, MonsterRole::MELEE})
            monsters.Expect(
                std::ranges::any_of(
                    monsters.rows,
                    [&](const MonsterData& row) { return row.map == map && row.melee == role; }),
                "Melee",
                "map " + std::to_string(map) + " needs at least one enemy of the type " +
                    std::string(records::GetEnumeratorName(role)));
    return monsters.rows;
}

bool MatchesTerrainType(TerrainType type, const PassGrid& room, const Monsters& monsters) {
    if (type == TerrainType::STORY || type == TerrainType::WAIT) return true;
    return (type == TerrainType::CHEST) == (CountCells(room, NPCData::Chest) == 1) &&
           (type == TerrainType::MERCHANT) == (CountCells(room, NPCData::Merchant) > 0) &&
           (type == TerrainType::PLAYERBOSS) == HasBoss(room, monsters, true);
}

void CheckRoomGrids(const std::filesystem::path& folder, int map,
                    const std::map<int, PassGrid>& rooms, const Monsters& monsters,
                    Faults& faults) {
    CheckedTable<TerrainData> terrain(folder, "Terrain" + std::to_string(map), faults);
    terrain.ExpectUniqueRowIds();
    for (const auto& [number, room] : rooms) terrain.RequireRowIds({number});

    std::map<TerrainType, int> counts;
    for (const TerrainData& row : terrain.rows) {
        ++counts[row.type];
        auto room = rooms.find(row.id);
        terrain.Expect(room != rooms.end(), row, "ID", "the map has no such room");
        if (room == rooms.end()) continue;
        terrain.Expect(MatchesTerrainType(row.type, room->second, monsters), row, "Type",
                       "does not match what is in the room, such as a chest or a merchant");
        terrain.Expect(row.type != TerrainType::BOSS || HasBoss(room->second, monsters, false), row,
                       "Type", "must not be BOSS, because there is no boss in the room");
    }
    if (map == 6) return;  // map 6 has a single room and is not part of any run
    const std::pair<TerrainType, int> minCounts[] = {
        {TerrainType::NORMAL, 6},   {TerrainType::EVENT, 1}, {TerrainType::CHEST, 1},
        {TerrainType::MERCHANT, 1}, {TerrainType::BOSS, 1},  {TerrainType::PLAYERBOSS, 1}};
    for (const auto& [type, count] : minCounts)
        terrain.Expect(counts[type] >= count, "Type",
                       "a run needs at least six rooms of the type NORMAL, and one each of EVENT, "
                       "CHEST, MERCHANT, BOSS and PLAYERBOSS");
}

void CheckStoryTables(const std::filesystem::path& folder, const PassGrids& grids,
                      const Monsters& monsters, Faults& faults) {
    CheckedTable<StoryData> stories(folder, "Story", faults);
    stories.ExpectUniqueRowIds();
    stories.RequireRowIds(MakeNumberRange(1, 6));
    stories.RequireRowIds(MakeNumberRange(12, 16));
    for (const StoryData& row : stories.rows) {
        std::istringstream pass(row.pass);
        bool isFirst = true;
        for (std::string number; std::getline(pass, number, '+'); isFirst = false) {
            const auto map = grids.Maps().find(row.level);
            const int room = std::atoi(number.c_str());
            if (map == grids.Maps().end() || !map->second.contains(room)) {
                stories.Expect(false, row, "Pass", "the map has no room \"" + number + "\"");
                continue;
            }
            const PassGrid& grid = map->second.at(room);
            stories.Expect(row.id == 1 || (isFirst ? CountCells(grid, NPCData::Chest) == 2
                                                   : HasBoss(grid, monsters, true)),
                           row, "Pass",
                           "the first room of this story needs two chests, and every later room "
                           "needs a boss that copies a real player (enemy 141)");
        }
        stories.Expect(!isFirst, row, "Pass", "must contain at least one room");
    }
}

void CheckBuffTable(const std::filesystem::path& folder, Faults& faults) {
    CheckedTable<BuffData> buffs(folder, "Buff", faults);
    buffs.ExpectUniqueRowIds();
    buffs.RequireRowIds(MakeNumberRange(1, 8));
    for (const BuffData& row : buffs.rows)
        buffs.Expect((row.type == BuffType::ADDITIVE) == (row.id == 1 || row.id == 6), row, "Type",
                     "must be ADDITIVE for fire (1) and poison (6), and only for them");
}

}  // namespace

void CheckBattleTables(const std::filesystem::path& folder, const PassGrids& grids,
                       Faults& faults) {
    const Monsters monsters = CheckMonsters(folder, grids, faults);
    for (const auto& [map, rooms] : grids.Maps())
        CheckRoomGrids(folder, map, rooms, monsters, faults);
    CheckStoryTables(folder, grids, monsters, faults);
    CheckBuffTable(folder, faults);
}
