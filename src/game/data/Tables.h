#pragma once
#include <filesystem>
#include <memory>

#include "engine/records/Record.h"
#include "game/data/ItemType.h"

struct AchievementMeta;
struct BuffData;
struct EquipData;
struct EquipSuitMeta;
struct GemMeta;
struct GrowthData;
struct LevelRewardMeta;
struct LookMeta;
struct LookScoreMeta;
struct MedalData;
struct MonsterData;
struct SeasonalRankRewardMeta;
struct StoryData;
struct TerrainData;
struct TreasureMeta;

struct CityData {
    std::string n;  // name
    RECORD(CityData, n)
};

struct ProvinceData {
    std::string n;                                     // name
    std::vector<std::pair<std::int32_t, CityData>> c;  // cities with their codes
    RECORD(ProvinceData, n, c)
};

using ProvincesByCode = std::vector<std::pair<std::int32_t, ProvinceData>>;

// The tables of the game. The constructor reads them; they never change, and copies of this object
// share them. If there is no matching row, functions that return a pointer return null, and
// functions that return a reference throw std::out_of_range.
class Tables {
public:
    // Reads the folders CSV and Json in the folder `resourceFolder`. Throws ContentError or
    // RecordError if a file has a mistake or too few rows. The error names the file and, for a
    // wrong cell, its line and column. Servers do not need the list of cities.
    explicit Tables(const std::filesystem::path& resourceFolder, bool isServer = false);

    // These three functions throw std::invalid_argument if there is no such type.
    const LookMeta* GetLook(int id, int level, ItemType type) const;
    // Returns the first of the item's rows. There is one row for each level.
    const LookMeta* GetLook(int id, ItemType type) const;
    const std::vector<LookMeta>& GetLooks(ItemType type) const;

    // Returns the name and description of an attribute, an ability or the skill of a suit.
    const EquipData& GetEquip(int id) const;
    const EquipSuitMeta* GetSuitEquip(int equipId, int level) const;
    const LookScoreMeta* GetLookScore(int quality, int level, ItemType type) const;

    const GemMeta& GetGem(int id) const;
    const GemMeta* FindGem(int id) const;

    const MonsterData& GetMonster(int id) const;
    const MonsterData* FindMonster(int id) const;
    const std::vector<MonsterData>& GetMonsters() const;
    std::vector<const MonsterData*> GetMonstersByMap(int map) const;

    const TreasureMeta& GetTreasure(int id) const;
    const TreasureMeta* FindTreasure(int id) const;
    const TreasureMeta* GetTreasureByTag(int tag1, int tag2) const;  // by its family and tier
    // Number of treasure families; their tag1 goes from 1 to this number.
    int CountTreasureFamilies() const;
    // Returns the treasures that a boss with a player's equipment can have: one list for each
    // family, with the lowest tier first.
    std::vector<std::vector<TreasureMeta>> GetCanEnhanceTreasures() const;

    const BuffData& GetBuff(int id) const;
    const StoryData& GetStory(int id) const;
    const std::vector<TerrainData>& GetTerrain(int map) const;

    const GrowthData& GetGrowth(int level) const;  // factors for enemies and items
    const MedalData* GetMedal(int id) const;       // a feature that a player level unlocks
    // Returns the first row of a player level, and its index in the table. Returns null and the
    // index 0 if the table does not contain the level.
    std::pair<int, const MedalData*> GetMedalByLevel(int level) const;
    const std::vector<MedalData>& GetAllMedals() const;
    const std::vector<AchievementMeta>& GetAllAchievements() const;
    const AchievementMeta* GetAchievementById(int id) const;
    const std::vector<LevelRewardMeta>& GetLevelRewards() const;
    const std::vector<SeasonalRankRewardMeta>& GetSeasonalRankRewards() const;

    // Returns the provinces with their codes, which are the first two digits of the codes of their
    // cities. Empty on servers.
    const ProvincesByCode& GetCityDex() const;
    std::vector<std::string> GetSensitiveWords() const;

    static constexpr int mapCount = 6;

private:
    struct Content;
    std::shared_ptr<const Content> content;
};
