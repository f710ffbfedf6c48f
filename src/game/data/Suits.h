#pragma once
#include <array>
#include <span>

#include "game/data/Attributes.h"
#include "game/data/StructUser.h"
#include "game/data/SuitInfo.h"

// Pieces that belong together. The legendary suits have a skill while all of theirs are worn; it is
// as strong as the weakest of them.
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

const Suit* GetSuit(const LookItem& piece);  // the legendary one, if any

struct SuitState {
    bool active = false;
    int level = 0;  // 0: the piece has no suit
};
// For the screens. `owned` is the inventory of the player who looks at their own suit.
SuitState GetSuitActiveAndLevel(const LookItem& piece, const EquipLook& worn,
                                const std::vector<LookItem>* owned = nullptr);

// The line about its suit among what a piece adds, and the link to more; empty without a suit. With
// `show` it tells whether the suit is active.
AttrsWrapper::Span GetSuitEffectAttrSpan(const Tables& tables, const LookItem& piece,
                                         SuitState state, bool show);
inline constexpr const char* CommandSuitPrefix = "look_suit";  // then "_", equipId, "_" and level

// What an active suit does, in words and with its figures. Nothing for a level without a row.
struct SuitText {
    std::string title, content;
};
std::optional<SuitText> GetSuitText(const Tables& tables, int equipId, int level);

SuitInfo GetSuitInfoOfLooks(const Tables& tables, const EquipLook& worn);
