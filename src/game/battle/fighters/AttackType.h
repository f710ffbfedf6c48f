#pragma once
#include "engine/records/Enum.h"

// Types of attacks. The player boss attacks like a player: most of its types are those of players
// plus 100.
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
    // Hits by summons and pets give the attacker no rage.
    bool isSummonAttack = false, isPetAttack = false;
    // Ignores invincibility, shields and the trigger BeforeDamageTaken, but not BeforeHitTaken.
    bool isUnblockable = false;
    bool ignoresDefence = false;
    bool isMeleeAttack = false, isStaffAttack = false;
    bool isNormalAttack = false, isCritical = false;
    // Factor for the damage if the attacker is a player; for the player boss it is 1. Treasures of
    // both can replace it, see DamageMultiplier. For pets, their owner's `petAttackMultiplier`
    // replaces it, except for unblockable attacks.
    float damageMultiplier = 1;
};

struct AttackTypeTraits {
    AttackType type{};
    AttackTraits traits;
};
constexpr AttackTypeTraits attackTypeTraits[] = {
    {AttackType::NORMAL, {.isMeleeAttack = true, .isNormalAttack = true}},
    {AttackType::CRITICAL, {.isMeleeAttack = true, .isCritical = true}},
    {AttackType::TYRFING, {.isSummonAttack = true}},
    {AttackType::THUNDER, {.isSummonAttack = true}},
    {AttackType::THUNDERDUAL, {.isMeleeAttack = true}},
    {AttackType::DEVIL1, {.isMeleeAttack = true}},
    {AttackType::DEVIL2, {.isMeleeAttack = true}},
    {AttackType::DEVIL3, {.isMeleeAttack = true}},
    {AttackType::PETDRAGON, {.isPetAttack = true}},
    {AttackType::PETDEATH, {.isPetAttack = true}},
    {AttackType::MOUNTEGG, {.isSummonAttack = true}},
    {AttackType::PETSICKLE, {.isPetAttack = true}},
    {AttackType::RANGE, {.isStaffAttack = true, .isNormalAttack = true}},
    {AttackType::RANGECRITICAL, {.isStaffAttack = true, .isCritical = true}},
    {AttackType::RANGETHUNDER, {.isSummonAttack = true, .isStaffAttack = true}},
    {AttackType::RANGEDEVIL1, {.isStaffAttack = true}},
    {AttackType::RANGEDEVIL2, {.isStaffAttack = true}},
    {AttackType::RANGEDEVIL3, {.isStaffAttack = true}},
    {AttackType::HANNYA, {.isSummonAttack = true}},
    {AttackType::BLACKHOLE, {.isSummonAttack = true, .isCritical = true}},
    {AttackType::TRUEUNICORN,
     {.isPetAttack = true, .isUnblockable = true, .ignoresDefence = true, .damageMultiplier = 5}},
    {AttackType::FIREWORK, {.isSummonAttack = true, .damageMultiplier = 0.2f}},
    {AttackType::MAX, {.isSummonAttack = true, .isUnblockable = true, .damageMultiplier = 999999}},
    {AttackType::PETLINNEA, {.isPetAttack = true}},
    {AttackType::DARKKNIGHTSLASH, {.isSummonAttack = true}},
    {AttackType::TRUESUNLIGHT,
     {.isSummonAttack = true, .isUnblockable = true, .ignoresDefence = true}},
    {AttackType::PETZERO, {.isPetAttack = true}},
};

// Convert an attack type between players and the player boss. Some types are the same for both.
constexpr AttackType ConvertBossToPlayerAttackType(AttackType type) {
    return static_cast<AttackType>(static_cast<int>(type) % 100);
}
constexpr AttackType ConvertPlayerToBossAttackType(AttackType type) {
    const int number = static_cast<int>(type);
    const bool hasBossType = (number >= 1 && number <= 20) || type == AttackType::PETLINNEA ||
                             type == AttackType::DARKKNIGHTSLASH;
    return hasBossType ? static_cast<AttackType>(number + 100) : type;
}

constexpr AttackTraits GetAttackTraits(AttackType type) {
    for (const AttackTypeTraits& row : attackTypeTraits)
        if (row.type == ConvertBossToPlayerAttackType(type)) return row.traits;
    return {};
}
