#pragma once
#include "game/data/Attributes.h"
#include "game/data/ItemType.h"

struct GemItem;
struct LookItem;

// Gems are counted in hundredths: 100 means one gem.

std::string GemCntNice(int count);  // such as "×3"; empty below one gem, "999+" from 1000 on
inline int GemCntPrecise(int count) { return count / 100; }

const char* GetImageUri(GemType type);  // throws std::out_of_range if there is no such type

// Converts a gem for the inventory, which uses the type LookItem for both equipment and gems.
// Returns nothing if the tables do not contain the gem.
std::optional<LookItem> ToLookItem(const Tables& tables, const GemItem& gem);

struct GemFacade {  // what screens show about a gem
    std::int32_t id = 0;
    std::string title, story, imageUri;
    int unusedGemCount = 0;  // in the requested loadout
    int quality = 0;
    AttrsWrapper::TextColumns attributes;
};
std::optional<GemFacade> ToGemFacade(const Tables& tables, const LookItem& gem, int itemScheme);

// Commands of the links in an item's row of gem slots: unlock the slots, add a gem to an empty
// slot, or select a gem. To select a gem, the command is CommandGemID, the gem's id, a comma,
// CommandGemIdx and the index of the gem's slot.
inline constexpr const char* CommandUnlock = "unlock";
inline constexpr const char* CommandAddGem = "addGem";
inline constexpr const char* CommandGemID = "GemId:";
inline constexpr const char* CommandGemIdx = "GemIdx:";

// Returns the row of gem slots that is shown below an item's attributes. The texts are empty if
// there is nothing to show. Only the item's owner (`myself`) sees empty and locked slots.
AttrsWrapper::TextColumns GetGemSpanDesc(const LookItem& item, bool myself);
// Returns the number of icons in the second column of this row: its gems, empty slots or lock.
int GetGemsDisplayCount(const LookItem& item, bool myself);
