#include <cmath>
#include <map>

#include "forge/tables/CheckedTable.h"

static void CheckGrowth(const std::filesystem::path& share, Faults& faults) {
    CheckedTable<GrowthData> growth(share, "Growth", faults);
    growth.Expect(growth.All(&GrowthData::level) == Range(1, 30) && growth.rows.size() == 30,
                  "Level", "must contain each level from 1 to 30 once");
    const auto factors = [](const GrowthData& row) {
        return std::array{row.growthMonsterAttack, row.growthMonsterHP, row.growthBossAttack,
                          row.growthBossHP,        row.growthPurple,    row.growthOrange};
    };
    const GrowthData* before = nullptr;
    for (const GrowthData& row : growth.rows) {
        for (std::size_t i = 0; i < factors(row).size(); ++i)
            growth.Expect(
                factors(row)[i] > 0 && (!before || factors(row)[i] >= factors(*before)[i]), row,
                "any", "must be above 0 and must not decrease");
        growth.Expect(row.growthPurple <= 1 && row.growthOrange <= 1, row,
                      "GrowthPurple, GrowthOrange", "must be at most 1");
        before = &row;
    }
}

static void CheckMedals(const std::filesystem::path& share, Faults& faults) {
    CheckedTable<MedalData> medals(share, "Medal", faults);
    std::map<std::pair<MedalType, std::string>, int> opened;
    int id = 0;
    MedalData before{.level = 0, .medal = -1};
    for (const MedalData& row : medals.rows) {
        medals.Expect(row.id == ++id, row, "ID", "must increase by 1");
        medals.Expect(row.level == before.level || row.level == before.level + 1, row, "Level",
                      "must be the level of the previous row or the next one");
        medals.Expect((row.medal > before.medal) == (row.level > before.level), row, "Medal",
                      "must increase with each level, and only then");
        opened[{row.type, row.content}] = row.level;
        before = row;
    }
    medals.Expect(before.level == 30, "Level", "the last level must be 30");

    const auto want = [&](MedalType type, const std::string& content, int level) {
        auto found = opened.find({type, content});
        medals.Expect(found != opened.end() && found->second == level, "Content",
                      content + " must be unlocked at level " + std::to_string(level));
    };
    want(MedalType::MAP, "1+梦呓之森", 1);
    want(MedalType::MAP, "2+苍白冰川", 2);
    want(MedalType::MAP, "3+龙眠神殿", 4);
    want(MedalType::MAP, "4+环形竞技场", 7);
    want(MedalType::MAP, "5+群星之境", 9);
    const int sharesOfEpics[] = {5, 10, 15, 20, 30};
    for (int i = 0; i < 5; ++i)
        want(MedalType::MECHANISM, std::to_string(i + 1) + "%", sharesOfEpics[i]);

    CheckedTable<LookMeta> jewelry(share, "Jewelry", faults), rings(share, "Ring", faults);
    const CheckedTable<TreasureMeta> treasures(share, "Treasure", faults);
    const auto isFirst = [&row = treasures.rows](const std::string& id) {
        return std::ranges::any_of(row, [&](const TreasureMeta& treasure) {
            return std::to_string(treasure.id) == id && treasure.tag2 == 1;
        });
    };
    std::set<std::int32_t> modes;
    for (const MedalData& row : medals.rows) {
        medals.Expect(row.type != MedalType::TREASURE || isFirst(row.content), row, "Content",
                      "must be the first treasure of a family");
        if (row.type == MedalType::MODE) modes.insert(row.level);
        if (row.type != MedalType::EQUIP) continue;
        const CheckedTable<LookMeta>& looks = row.content.starts_with("4+") ? jewelry : rings;
        medals.Expect(row.content.size() > 2 &&
                          looks.All(&LookMeta::id).contains(std::atoi(row.content.c_str() + 2)),
                      row, "Content", "there is no such item");
    }
    medals.Expect(modes == std::set<std::int32_t>{5, 6}, "Type",
                  "MODE must be unlocked at levels 5 and 6");
}

// Checks a table of rewards. `steps` are the levels or battles that must have a reward. At those in
// `picks`, the player chooses a legendary item. The shop promises that the paid rewards are worth a
// certain percentage of their price. All values are in moon dust, and an item is worth 735.
template <class Row>
static void CheckRewards(CheckedTable<Row> rewards, std::int32_t Row::*step,
                         const std::vector<std::int32_t>& steps,
                         const std::set<std::int32_t>& picks, int price, int promised) {
    std::vector<std::int32_t> present;
    int worth = 0;
    for (const Row& row : rewards.rows) {
        present.push_back(row.*step);
        const bool isPick = row.specialType == LevelRewardType::Equipment;
        rewards.Expect(isPick == picks.contains(row.*step), row, "SpecialType",
                       "must be Equipment where players choose an item, and only there");
        worth += isPick ? 735 : row.specialAmount;
    }
    rewards.Expect(present == steps, "Level or Battle",
                   "a level or battle is missing or in the wrong order");
    rewards.Expect(std::lround(100.0 * worth / price) == promised, "SpecialAmount",
                   "the paid rewards must be worth as much as the shop promises: " +
                       std::to_string(promised) + "%");
}

static std::vector<std::int32_t> Steps(std::int32_t first, std::int32_t last, std::int32_t by) {
    std::vector<std::int32_t> steps;
    for (; first <= last; first += by) steps.push_back(first);
    return steps;
}

static void CheckAchievements(const std::filesystem::path& share, Faults& faults) {
    CheckedTable<AchievementMeta> achievements(share, "Achievement", faults);
    achievements.ExpectUniqueIds();
    achievements.ExpectIds({1});  // the template for titles that are given to a single player
    achievements.ExpectIds(Range(90, 105));
    achievements.ExpectIds(Range(200, 220));
    for (const AchievementMeta& row : achievements.rows) {
        achievements.Expect(TextWidth(row.name) <= 11, row, "Name",
                            "must have at most 11 Chinese characters");
        achievements.Expect(TextWidth(row.description) <= 12, row, "Description",
                            "must have at most 12 Chinese characters");
    }
}

void CheckLevels(const std::filesystem::path& share, Faults& faults) {
    CheckGrowth(share, faults);
    CheckMedals(share, faults);
    CheckRewards(CheckedTable<LevelRewardMeta>(share, "LevelReward", faults),
                 &LevelRewardMeta::level, Steps(2, 30, 1), {5, 15, 25}, 980, 928);
    CheckRewards(CheckedTable<SeasonalRankRewardMeta>(share, "SeasonalRankReward", faults),
                 &SeasonalRankRewardMeta::battle, Steps(5, 120, 5), {5}, 680, 411);
    CheckAchievements(share, faults);
}
