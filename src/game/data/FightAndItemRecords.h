#pragma once
// Records of fights and purchases that the game server sends.
#include "game/data/StructUserRaw.h"

// A fight of other players against a boss that copies this player's equipment. They can meet it
// during a run or in a ranked duel.
struct PvpRecord {
    std::int32_t id = 0;
    // The players who fought against the boss. P2 is empty if there was only one, as in a duel.
    StructProfile P1, P2;
    RelationshipType relationshipP1{}, relationshipP2{};  // between this player and P1 or P2
    std::int64_t seasonCardP1 = 0, seasonCardP2 = 0;      // when the players' season cards end
    std::int32_t result = 0;                              // 1 if the boss has lost
    std::int64_t time = 0;                                // when the fight ended, in Unix seconds
    std::int32_t score = 0;  // change of this player's score in the ranked season
    bool isRevenge = false;
    bool revengeable = false;  // whether this player can take revenge
    RECORD(PvpRecord, id, P1, P2, relationshipP1, relationshipP2, seasonCardP1, seasonCardP2,
           result, time, score, isRevenge, revengeable)

    bool IsSeasonalRank1v1Mode() const { return P2.user == 0; }
};

struct ItemRaw {  // an item that the player has received
    std::int32_t itemId = 0;
    std::int32_t count = 0;
    ItemType type{};
    std::int32_t star = 0;  // star dust or moon dust for surplus copies of a fully upgraded item
    std::int32_t moon = 0;
    RECORD(ItemRaw, itemId, count, type, star, moon)
};

struct StoreDex {  // items from a chest, a purchase or a gift
    std::vector<ItemRaw> item;
    std::int32_t legendCount = 0;  // moon chests since the last legendary item
    // Moon chests since the last item of the suit that the player wishes for. After a certain
    // number of them, the player gets such an item.
    std::int32_t wishCount = 0;
    RECORD(StoreDex, item, legendCount, wishCount)
};
