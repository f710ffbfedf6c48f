#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// An attack in the guild war as the game server hands it out: whom the player meets, one after the
// other, and how far the other members of the guild have come.
struct GuildWarInfo {
    static constexpr int scorePerDefender = 1000;

    std::int32_t attackScore = 0;  // for each beaten defender, and by thousandths for the next
    std::string buff;              // what is left on that one, as "id:count" joined by "+"
    std::vector<std::int32_t> defenders;  // user ids; 0: nobody stands there any more

    int GetFirstUndefeated() const { return attackScore / scorePerDefender; }
};

// Of a text like "1:5+6:20"; what follows on a pair that makes no sense is left out.
std::vector<std::pair<int, int>> ReadBuffs(std::string_view text);
std::string WriteBuffs(const std::vector<std::pair<int, int>>& buffs);

// What an attack has brought its guild and, by the attacker's lost health, the other.
struct GuildWarScore {
    std::int32_t attack = 0, defense = 0;
    std::string defenseDetail;  // of each defender who was met, joined by "+"
    bool operator==(const GuildWarScore&) const = default;
};

// How far an attack has come.
struct GuildWarProgress {
    std::optional<int> defender;  // whom the player has met last: a place in the list
    float defenderHealth = 0;     // shares of what they had, as below
    // The attacker's, as each defender fell, and in the end.
    std::vector<std::optional<float>> health;
};

GuildWarScore ScoreOf(const GuildWarInfo& attack, const GuildWarProgress& progress);
