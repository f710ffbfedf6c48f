#pragma once
#include <algorithm>

#include "engine/records/Enum.h"

// What kind of blow a hit is. The player boss strikes as players do: its kinds are theirs plus 100.
ENUM(AttackType, NONE, NORMAL, CRITICAL, TYRFING, THUNDER, THUNDERDUAL, DEVIL1, DEVIL2, DEVIL3,
     PETDRAGON, PETDEATH, MOUNTEGG, PETSICKLE, RANGE, RANGECRITICAL, RANGETHUNDER, RANGEDEVIL1,
     RANGEDEVIL2, RANGEDEVIL3, HANNYA, BLACKHOLE, TRUEUNICORN, THROW, RPG, FIREWORK, MAX, PETLINNEA,
     DARKKNIGHTSLASH, TRUESUNLIGHT, PETZERO, ENEMYNORMAL = 101, ENEMYCRITICAL, ENEMYTYRFING,
     ENEMYTHUNDER, ENEMYTHUNDERDUAL, ENEMYDEVIL1, ENEMYDEVIL2, ENEMYDEVIL3, ENEMYPETDRAGON,
     ENEMYPETDEATH, ENEMYMOUNTEGG, ENEMYPETSICKLE, ENEMYRANGE, ENEMYRANGECRITICAL,
     ENEMYRANGETHUNDER, ENEMYRANGEDEVIL1, ENEMYRANGEDEVIL2, ENEMYRANGEDEVIL3, ENEMYHANNYA,
     ENEMYBLACKHOLE, ENEMYPETLINNEA = 126, ENEMYDARKKNIGHTSLASH)

// The sets of kinds by which a hit is judged.
inline bool IsOneOf(AttackType type, std::initializer_list<int> kinds) {
    return std::ranges::count(kinds, static_cast<int>(type)) > 0;
}
// Neither earns its owner rage.
inline bool IsSummonType(AttackType type) {
    return IsOneOf(type, {3, 4, 11, 15, 19, 20, 24, 25, 27, 28, 103, 104, 111, 115, 119, 120, 127});
}
inline bool IsPetType(AttackType type) {
    return IsOneOf(type, {9, 10, 12, 21, 26, 29, 109, 110, 112, 126});
}
inline bool IsPiercingType(AttackType type) {
    return IsOneOf(type, {21, 25, 28});
}  // no protection helps
inline bool IsTrueType(AttackType type) { return IsOneOf(type, {21, 28}); }  // no defence counts
inline bool IsHitType(AttackType type) {                                     // a blade
    return IsOneOf(type, {1, 2, 5, 6, 7, 8, 101, 102, 105, 106, 107, 108});
}
inline bool IsStaffType(AttackType type) {
    return IsOneOf(type, {13, 14, 15, 16, 17, 18, 113, 114, 115, 116, 117, 118});
}
inline bool IsNormalType(AttackType type) { return IsOneOf(type, {1, 13, 101, 113}); }
inline bool IsCriticalType(AttackType type) { return IsOneOf(type, {2, 14, 20, 102, 114, 120}); }
