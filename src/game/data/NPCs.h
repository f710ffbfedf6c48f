#pragma once
#include <cstdint>
#include <span>

#include "engine/core/Storage.h"

// A character or an object in the dream that players can talk to or use.
struct NPCData {
    enum : std::int32_t {
        Cat = 500,
        Merchant,
        Chest,
        Telescope,
        Corgi,
        CatCloud,
        MerchantOfLake,
        ChestOfLake,
        Waterfall,
        Isil,
        Prophet,
        DarkKnight,
        Altar,
        UniverseKnight,
        Vahaya
    };

    // The part of an NPC that turns towards a player who talks with it. HEADNOLIMIT turns the head
    // without a maximum angle.
    enum class LookAtPlayerType { BODY, HEAD, HEADNOLIMIT, NONE };

    std::int32_t id;
    LookAtPlayerType willLookAtPlayer;
    float bodyRadius;  // players can talk with it from up to 2 units outside this radius
    int heightOS;      // height of the speech bubble above the feet, in layout units
    const char* visitCountStorageKey = "";  // this phone stores the number of visits under this key
    // Each of the first `dialogCount` visits has a dialogue of its own. Afterwards they are
    // repeated, starting with number `firstRepeatedDialog`.
    int dialogCount = 1, firstRepeatedDialog = 0;
    // id of the treasure that this NPC can give to a player; 0 if none
    std::int32_t giftTreasureId = 0;
    // true: this NPC has different dialogues in each story and room
    bool dialogInHostStory = false;
};
std::span<const NPCData> GetAllNPCs();
// Returns null for unknown ids. On the lake map, the merchant and the chest have ids of their own,
// which are accepted, too.
const NPCData* FindNPCData(std::int32_t id);

bool IsNPCGift(std::int32_t treasure);

// Counts a visit and returns the number of earlier visits. After the last dialogue, the count
// starts again at `firstRepeatedDialog`, or at 0 if `isTest` is set.
int SetDialogLoopCount(Storage& storage, const NPCData& npc, bool isTest = false);
