#pragma once
#include <cstdint>
#include <span>

#include "engine/core/Storage.h"

// Who and what players meet in the dream without a fight.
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

    // How it turns to a player who talks with it. Heads turn only so far, but for the last kind.
    enum class LookAtPlayerType { BODY, HEAD, HEADNOLIMIT, NONE };

    std::int32_t id;
    LookAtPlayerType willLookAtPlayer;
    float bodyRadius;                // one talks with it from 2 units beyond
    int heightOS;                    // of its words above its feet, in layout units
    const char* visitCountKey = "";  // under which this phone counts the visits
    int dialogCount = 1,
        repeatFrom = 0;              // so many have words of their own; then it goes on from here
    std::int32_t gift = 0;           // the treasure that it may give
    bool dialogInHostStory = false;  // its words are those of a chapter
};
std::span<const NPCData> AllNPCs();
const NPCData* FindNPCData(std::int32_t id);  // also as it stands on the lake

bool IsGift(std::int32_t treasure);

// One more visit. Returns how many there were before, as far as there are words for them. In a test
// the first words follow the last.
int SetDialogLoopCount(Storage& storage, const NPCData& person, bool isTest = false);
