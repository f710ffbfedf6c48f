#pragma once
#include <filesystem>
#include <memory>

#include "game/data/Rows.h"

struct CityData {
    std::string n;
    RECORD(CityData, n)
};

struct ProvinceData {
    std::string n;
    std::vector<std::pair<std::int32_t, CityData>> c;  // by city code
    RECORD(ProvinceData, n, c)
};

using Provinces = std::vector<std::pair<std::int32_t, ProvinceData>>;

// All tables that ship with the game. They are read once, when this is made, and never change;
// copies share them. What a search does not find is null; asking for an id that must be there and
// is not throws std::out_of_range.
class Tables {
public:
    // Reads what lies in CSV and Json below `share`. Throws ContentError or RecordError, naming
    // file and, for a broken cell, line and column; a table that lacks rows is broken, too. Servers
    // need no cities.
    explicit Tables(const std::filesystem::path& share, bool isServer = false);

    // Throws std::invalid_argument for a type that is none.
    const LookMeta* GetLook(int id, int level, ItemType type) const;
    const LookMeta* GetLook(int id, ItemType type) const;  // its first row
    const std::vector<LookMeta>& GetLooks(ItemType type) const;

    const EquipData& GetEquip(int id) const;
    const EquipSuitMeta* GetSuitEquip(int equipId, int level) const;
    const LookScoreMeta* GetLookScore(int quality, int level, ItemType type) const;

    const GemMeta& GetGem(int id) const;  // for ids that our own content names, once some does
    const GemMeta* FindGem(int id) const;

    const MonsterData& GetMonster(int id) const;
    const MonsterData* FindMonster(int id) const;
    const std::vector<MonsterData>& GetMonsters() const;
    std::vector<const MonsterData*> GetMonstersByMap(int map) const;

    const TreasureMeta& GetTreasure(int id) const;
    const TreasureMeta* FindTreasure(int id) const;
    const TreasureMeta* GetTreasureByTag(int tag1, int tag2) const;
    int CountFamilies() const;  // of treasures; their tags go from 1 to this
    // Those that bosses can carry: a list a family, its tiers in rising order.
    std::vector<std::vector<TreasureMeta>> GetCanEnhanceTreasures() const;

    const BuffData& GetBuff(int id) const;
    const StoryData& GetStory(int id) const;
    const std::vector<TerrainData>& GetTerrain(int map) const;  // its rooms

    const GrowthData& GetGrowth(int level) const;
    const MedalData* GetMedal(int id) const;
    // The first row of a level and its place among all; place 0 and no row without one.
    std::pair<int, const MedalData*> GetMedalByLevel(int level) const;
    const std::vector<MedalData>& GetAllMedals() const;
    const std::vector<AchievementMeta>& GetAllAchievements() const;
    const AchievementMeta* GetAchievementById(int id) const;
    const std::vector<LevelRewardMeta>& GetLevelRewards() const;
    const std::vector<SeasonalRankRewardMeta>& GetSeasonalRankRewards() const;

    // Provinces by their code, the first two digits of those of their cities. Empty on servers.
    const Provinces& GetCityDex() const;
    std::vector<std::string> GetSensitiveWords() const;

    static constexpr int maps = 6;

private:
    struct All;
    std::shared_ptr<const All> all;
};
