#pragma once
#include <cstdint>
#include <span>

#include "engine/core/Storage.h"

struct NPCData {  // a character or an object that players can talk to or use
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

    // The part that turns to players. HEADNOLIMIT turns the head without a maximum angle.
    enum class LookAtPlayerType { BODY, HEAD, HEADNOLIMIT, NONE };

    std::int32_t id;
    LookAtPlayerType willLookAtPlayer;
    float bodyRadius;  // players can talk to it from up to 2 units outside this radius
    int heightOS;      // height of the speech bubble above the feet, in layout units
    // The phone stores the index of the next dialogue under this key. Without a key, the dialogue
    // does not depend on earlier visits.
    const char* nextDialogueStorageKey = "";
    int dialogCount = 1;              // dialogues, one for each of the first visits
    int firstRepeatedDialog = 0;      // later visits repeat the dialogues, starting with this one
    std::int32_t giftTreasureId = 0;  // treasure that this NPC can give to a player; 0 if none
    bool dialogInHostStory = false;   // has separate dialogues for each story and room
};
std::span<const NPCData> GetAllNPCs();
// Returns null for unknown ids. On the lake map, the merchant and the chest have ids of their own,
// which are accepted, too.
const NPCData* FindNPCData(std::int32_t id);

bool IsNPCGift(std::int32_t treasure);

// Returns the index of the dialogue for this visit to an NPC, and stores that for the next visit.
// The last dialogue is followed by `firstRepeatedDialog`, or by the first one if `isTest` is set.
int SetDialogLoopCount(Storage& storage, const NPCData& npc, bool isTest = false);
