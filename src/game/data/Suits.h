#pragma once
#include <array>
#include <span>

#include "game/data/StructUser.h"

class Tables;

// Pieces that belong together. The legendary suits have a skill when all of theirs are worn.
struct Suit {
    const char* title;
    std::int32_t suitId;                     // by which a legendary one is wished for, else 0
    std::int32_t equipId;                    // its skill's row in Equip, else 0
    std::int32_t achievement;                // for owning it whole
    std::array<std::int32_t, slots> pieces;  // their ids by item type; 0: it has none

    bool Has(const LookItem& piece) const;
    std::vector<LookItem> Items() const;  // of id and type only, in the order shown
};

std::span<const Suit> LegendSuits();
std::span<const Suit> NormalSuits();
