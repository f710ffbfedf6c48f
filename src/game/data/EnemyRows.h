#pragma once
// Rows of the tables for enemies and buffs. Each field has the name of its column.
#include "engine/records/Enum.h"
#include "engine/records/Record.h"

// How the rooms of a run use an enemy. RANGED and MELEE enemies are chosen at random, and a BROOD
// is called by another enemy. The others only appear in certain rooms. A FLOATINGBOSS floats above
// the void, and a PLAYERBOSS has a player's equipment.
ENUM(MonsterRole, RANGED, MELEE, BOSS, FLOATINGBOSS, BROOD, PLAYERBOSS)

struct MonsterData {  // a kind of enemy
    std::int32_t id = 0;
    std::string chinese;
    std::int32_t hp = 0, attack = 0;
    float speed = 0;
    MonsterRole melee{};  // not only MELEE, but any role
    std::int32_t map = 0;
    RECORD(MonsterData, id, chinese, hp, attack, speed, melee, map)

    bool IsBoss() const {
        using enum MonsterRole;
        return melee == BOSS || melee == FLOATINGBOSS || melee == PLAYERBOSS;
    }
};

// Factors for the strength of enemies and items. For enemies, `level` is the average level of the
// players in the battle, for items that of the player who has them.
struct GrowthData {
    std::int32_t level = 0;
    float growthMonsterAttack = 0;
    float growthMonsterHP = 0;
    float growthBossAttack = 0;
    float growthBossHP = 0;
    float growthPurple = 0;  // for epic items
    float growthOrange = 0;  // for legendary items
    RECORD(GrowthData, level, growthMonsterAttack, growthMonsterHP, growthBossAttack, growthBossHP,
           growthPurple, growthOrange)
};

// What happens if a buff is applied again before it has ended: nothing, or it becomes stronger.
ENUM(BuffType, NORMAL, ADDITIVE)

struct BuffData {  // a temporary effect on a fighter, such as fire
    std::int32_t id = 0;
    BuffType type{};
    std::int32_t count = 0;  // the game ignores this column of the table
    RECORD(BuffData, id, type, count)
};
