#pragma once
#include "engine/records/Enum.h"

// Types of attacks. The player boss attacks like a player: its types are those of players plus 100.
ENUM(AttackType, NONE, NORMAL, CRITICAL, TYRFING, THUNDER, THUNDERDUAL, DEVIL1, DEVIL2, DEVIL3,
     PETDRAGON, PETDEATH, MOUNTEGG, PETSICKLE, RANGE, RANGECRITICAL, RANGETHUNDER, RANGEDEVIL1,
     RANGEDEVIL2, RANGEDEVIL3, HANNYA, BLACKHOLE, TRUEUNICORN, THROW, RPG, FIREWORK, MAX, PETLINNEA,
     DARKKNIGHTSLASH, TRUESUNLIGHT, PETZERO, ENEMYNORMAL = 101, ENEMYCRITICAL, ENEMYTYRFING,
     ENEMYTHUNDER, ENEMYTHUNDERDUAL, ENEMYDEVIL1, ENEMYDEVIL2, ENEMYDEVIL3, ENEMYPETDRAGON,
     ENEMYPETDEATH, ENEMYMOUNTEGG, ENEMYPETSICKLE, ENEMYRANGE, ENEMYRANGECRITICAL,
     ENEMYRANGETHUNDER, ENEMYRANGEDEVIL1, ENEMYRANGEDEVIL2, ENEMYRANGEDEVIL3, ENEMYHANNYA,
     ENEMYBLACKHOLE, ENEMYPETLINNEA = 126, ENEMYDARKKNIGHTSLASH)

// Properties that all hits of an attack type share.
struct AttackTraits {
    bool summon = false, pet = false;  // started automatically, not by the fighter: gives no rage
    bool isUnblockable = false;        // ignores invincibility, shields and protective treasures
    bool ignoresDefence = false;
    bool blade = false, staff = false;
    bool normal = false, critical = false;
    // Factor for a player's damage; damage of pets depends on their owner's attributes instead.
    float multiplier = 1;
};

struct AttackRow {
    AttackType type{};
    AttackTraits traits;
};
constexpr AttackRow attacks[] = {
    {AttackType::NORMAL, {.blade = true, .normal = true}},
    {AttackType::CRITICAL, {.blade = true, .critical = true}},
    {AttackType::TYRFING, {.summon = true}},
    {AttackType::THUNDER, {.summon = true}},
    {AttackType::THUNDERDUAL, {.blade = true}},
    {AttackType::DEVIL1, {.blade = true}},
    {AttackType::DEVIL2, {.blade = true}},
    {AttackType::DEVIL3, {.blade = true}},
    {AttackType::PETDRAGON, {.pet = true}},
    {AttackType::PETDEATH, {.pet = true}},
    {AttackType::MOUNTEGG, {.summon = true}},
    {AttackType::PETSICKLE, {.pet = true}},
    {AttackType::RANGE, {.staff = true, .normal = true}},
    {AttackType::RANGECRITICAL, {.staff = true, .critical = true}},
    {AttackType::RANGETHUNDER, {.summon = true, .staff = true}},
    {AttackType::RANGEDEVIL1, {.staff = true}},
    {AttackType::RANGEDEVIL2, {.staff = true}},
    {AttackType::RANGEDEVIL3, {.staff = true}},
    {AttackType::HANNYA, {.summon = true}},
    {AttackType::BLACKHOLE, {.summon = true, .critical = true}},
    {AttackType::TRUEUNICORN,
     {.pet = true, .isUnblockable = true, .ignoresDefence = true, .multiplier = 5}},
    {AttackType::FIREWORK, {.summon = true, .multiplier = 0.2f}},
    {AttackType::MAX, {.summon = true, .isUnblockable = true, .multiplier = 999999}},
    {AttackType::PETLINNEA, {.pet = true}},
    {AttackType::DARKKNIGHTSLASH, {.summon = true}},
    {AttackType::TRUESUNLIGHT, {.summon = true, .isUnblockable = true, .ignoresDefence = true}},
    {AttackType::PETZERO, {.pet = true}},
};

// Convert an attack type between players and the player boss. Some types are the same for both.
constexpr AttackType ToPlayerAttackType(AttackType type) {
    return static_cast<AttackType>(static_cast<int>(type) % 100);
}
constexpr AttackType ToBossAttackType(AttackType type) {
    const int number = static_cast<int>(type);
    const bool hasOwn = (number >= 1 && number <= 20) || type == AttackType::PETLINNEA ||
                        type == AttackType::DARKKNIGHTSLASH;
    return hasOwn ? static_cast<AttackType>(number + 100) : type;
}

constexpr AttackTraits TraitsOf(AttackType type) {
    for (const AttackRow& row : attacks)
        if (row.type == ToPlayerAttackType(type)) return row.traits;
    return {};
}
