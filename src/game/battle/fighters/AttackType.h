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
    bool isSummon = false,
         isPet = false;          // started automatically, not by the fighter: gives no rage
    bool isUnblockable = false;  // ignores invincibility, shields and protective treasures
    bool ignoresDefence = false;
    bool isMelee = false, isStaff = false;
    bool isNormal = false, isCritical = false;
    // Factor for a player's damage; damage of pets depends on their owner's attributes instead.
    float damageMultiplier = 1;
};

struct AttackTypeTraits {
    AttackType type{};
    AttackTraits traits;
};
constexpr AttackTypeTraits attackTypeTraits[] = {
    {AttackType::NORMAL, {.isMelee = true, .isNormal = true}},
    {AttackType::CRITICAL, {.isMelee = true, .isCritical = true}},
    {AttackType::TYRFING, {.isSummon = true}},
    {AttackType::THUNDER, {.isSummon = true}},
    {AttackType::THUNDERDUAL, {.isMelee = true}},
    {AttackType::DEVIL1, {.isMelee = true}},
    {AttackType::DEVIL2, {.isMelee = true}},
    {AttackType::DEVIL3, {.isMelee = true}},
    {AttackType::PETDRAGON, {.isPet = true}},
    {AttackType::PETDEATH, {.isPet = true}},
    {AttackType::MOUNTEGG, {.isSummon = true}},
    {AttackType::PETSICKLE, {.isPet = true}},
    {AttackType::RANGE, {.isStaff = true, .isNormal = true}},
    {AttackType::RANGECRITICAL, {.isStaff = true, .isCritical = true}},
    {AttackType::RANGETHUNDER, {.isSummon = true, .isStaff = true}},
    {AttackType::RANGEDEVIL1, {.isStaff = true}},
    {AttackType::RANGEDEVIL2, {.isStaff = true}},
    {AttackType::RANGEDEVIL3, {.isStaff = true}},
    {AttackType::HANNYA, {.isSummon = true}},
    {AttackType::BLACKHOLE, {.isSummon = true, .isCritical = true}},
    {AttackType::TRUEUNICORN,
     {.isPet = true, .isUnblockable = true, .ignoresDefence = true, .damageMultiplier = 5}},
    {AttackType::FIREWORK, {.isSummon = true, .damageMultiplier = 0.2f}},
    {AttackType::MAX, {.isSummon = true, .isUnblockable = true, .damageMultiplier = 999999}},
    {AttackType::PETLINNEA, {.isPet = true}},
    {AttackType::DARKKNIGHTSLASH, {.isSummon = true}},
    {AttackType::TRUESUNLIGHT, {.isSummon = true, .isUnblockable = true, .ignoresDefence = true}},
    {AttackType::PETZERO, {.isPet = true}},
};

// Convert an attack type between players and the player boss. Some types are the same for both.
constexpr AttackType ToPlayerAttackType(AttackType type) {
    return static_cast<AttackType>(static_cast<int>(type) % 100);
}
constexpr AttackType ToBossAttackType(AttackType type) {
    const int number = static_cast<int>(type);
    const bool hasBossType = (number >= 1 && number <= 20) || type == AttackType::PETLINNEA ||
                             type == AttackType::DARKKNIGHTSLASH;
    return hasBossType ? static_cast<AttackType>(number + 100) : type;
}

constexpr AttackTraits GetAttackTraits(AttackType type) {
    for (const AttackTypeTraits& row : attackTypeTraits)
        if (row.type == ToPlayerAttackType(type)) return row.traits;
    return {};
}
