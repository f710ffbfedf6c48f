#pragma once
#include <array>
#include <span>

#include "game/data/Attributes.h"
#include "game/data/LookItem.h"
#include "game/data/SuitInfo.h"

// Items of equipment that belong together. A legendary suit gives the player a skill as long as all
// its items are equipped. The level of the skill is the lowest level among these items.
struct Suit {
    const char* title;
    std::int32_t suitId;   // see StructDream::wishSuitId; 0 if the suit is not legendary
    std::int32_t equipId;  // id of the suit's skill in the table Equip; 0 if the suit has no skill
    std::int32_t achievementId;                       // for owning the complete suit
    std::array<std::int32_t, itemSlotCount> itemIds;  // by item type; 0 if there is none

    bool Contains(const LookItem& item) const;
    // Returns the suit's items. Only their `id` and `typeItem` are set.
    std::vector<LookItem> Items() const;
};

std::span<const Suit> LegendSuits();
std::span<const Suit> NormalSuits();

// Returns the item's legendary suit, or null if it has none. The item's quality must be set.
const Suit* GetLegendSuit(const LookItem& item);

struct SuitState {        // what screens show about a suit
    bool active = false;  // whether the complete suit is equipped
    int level = 0;        // level of the suit's skill; 0 if the item has no legendary suit
};
// Returns what screens show about an item's legendary suit. If the complete suit is equipped, the
// level is the lowest level of the equipped items. Otherwise, if `owned` contains the complete
// suit, it is the lowest level of these items, or else 7, the lowest level of legendary items.
// `owned` is only known for the signed-in player, and lacks the equipped items.
SuitState GetSuitActiveAndLevel(const LookItem& item, const EquipLook& equipped,
                                const std::vector<LookItem>* owned = nullptr);

// Returns a line about an item's legendary suit and a link to its description. Both are empty if
// there is no such suit. If `showsState` is true, the line tells whether the suit is active.
AttrsWrapper::TextColumns GetSuitEffectAttrSpan(const Tables& tables, const LookItem& item,
                                                SuitState state, bool showsState);
// A tap on the link to a suit's description executes a command: this prefix, "_", the equipId, "_"
// and the level.
inline constexpr const char* CommandSuitPrefix = "look_suit";

struct SuitText {
    std::string title, content;
};
// Returns nothing if the tables do not contain this level.
std::optional<SuitText> GetSuitSkillText(const Tables& tables, int equipId, int level);

SuitInfo GetSuitInfoOfLooks(const Tables& tables, const EquipLook& equipped);
