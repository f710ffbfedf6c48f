#pragma once
#include "game/data/StructUser.h"
#include "game/data/Tables.h"

// What a piece gives beside the one that is worn in its place: names, values, and how much more or
// less that is. All three have as many lines, of which the first tells the score.
struct Comparison {
    std::string keys, values, changes;
};
Comparison Compare(const Tables& tables, const LookItem& piece, const EquipLook& worn,
                   int playerLevel);

// By item type, the piece in the inventory that would raise the player's score most; 0 where none
// does, and where the worn one belongs to a suit at work.
std::array<std::int32_t, slots> FindUpgrades(const Tables& tables, const StructUser& user);
