#pragma once
// Rows of the table of treasures. Each field has the name of its column.
#include "engine/records/Enum.h"
#include "engine/records/Record.h"

// How a treasure changes the appearance of the player who has it, or of their companion
// (TRANSFORMFRIEND).
ENUM(TreasureCategory, NONE, ENCHANT, WEAPONLEFT, PET, TRANSFORM, TRANSFORMFRIEND, MOUNT,
     WEAPONRIGHT, SURROUNDING)

// When players are offered the treasures of a family: always, only in runs with a companion, or
// never.
ENUM(TreasureOffer, ALWAYS, WITHFRIEND, NEVER)

struct TreasureMeta {  // a power that players can choose in a battle, or get from an NPC
    std::int32_t id = 0;
    std::string title;
    std::string content;      // short text on its card
    std::string description;  // full text in its dialog
    std::int32_t tag1 = 0;    // number of the treasure's family
    std::int32_t tag2 = 0;    // tier in the family, from 1 to 4; also used as the quality
    std::string icon;
    TreasureCategory category{};
    std::int32_t pvpMode = 0;  // 1 if bosses that copy a player can have this treasure
    TreasureOffer offer{};
    RECORD(TreasureMeta, id, title, content, description, tag1, tag2, icon, category, pvpMode,
           offer)

    bool operator==(const TreasureMeta& other) const {
        return id == other.id && tag1 == other.tag1 && tag2 == other.tag2;
    }
};
