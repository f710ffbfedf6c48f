#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// The state of a guild war when a player starts an attack, as the game server sends it: the other
// guild's defenders, and what earlier attacks on them have achieved.
struct GuildWarInfo {
    static constexpr int scorePerDefender = 1000;

    // Points of the guild's attacks so far: 1000 for each defeated defender, plus the damage to the
    // next one in thousandths of its health.
    std::int32_t attackScore = 0;
    std::string buff;  // status effects on the next defender, as "id:count" joined by "+"
    std::vector<std::int32_t> defenders;  // user ids; 0 for a member who has deleted their account

    // Returns an index in `defenders`, or their number if all are defeated.
    int GetFirstUndefeatedDefender() const { return attackScore / scorePerDefender; }
};

// Parses a text like "1:5+6:20". Stops at the first invalid pair and returns the pairs before it.
std::vector<std::pair<int, int>> ParseBuffs(std::string_view text);
std::string FormatBuffs(const std::vector<std::pair<int, int>>& buffs);

// The points of an attack. The defending guild gets points for the health that the attacker has
// lost.
struct GuildWarScore {
    std::int32_t attack = 0;
    std::int32_t defense = 0;
    // Defense points for each defender from the first undefeated to the last one fought, joined by
    // "+".
    std::string defenseDetail;
    bool operator==(const GuildWarScore&) const = default;
};

struct GuildAttackProgress {  // what the player has achieved in an attack on a guild so far
    // Index in GuildWarInfo::defenders of the latest opponent. Empty before the first fight.
    std::optional<int> defender;
    float defenderHealth = 0;  // from 0 to 1
    // The attacker's health after the fight with each defender, from 0 to 1. Empty for defenders
    // whom the attacker has not fought.
    std::vector<std::optional<float>> attackerHealth;
};

GuildWarScore CalculateGuildWarScore(const GuildWarInfo& guildWar,
                                     const GuildAttackProgress& progress);
