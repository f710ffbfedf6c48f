#pragma once
#include <array>

#include "game/data/StructMe.h"

// The gifts of a player's first week. Each gift needs `winsForGift` wins. After it was claimed, the
// next one is available on the following day.
enum class GiftItemType { Star, Moon };  // a star chest, or moon chests
enum class GiftState {
    Locked,
    PendingUnlock,  // will be unlocked tomorrow
    UnlockUnableClaimed,
    UnlockPendingClaimed,
    UnlockClaimed
};

struct SevenGiftItem {
    int day;  // 1 to 7
    GiftItemType type;
    GiftState state;
    int progress;  // wins so far
};

constexpr int winsForGift = 7;
// For each day, the number of moon chests. 0: the gift is a star chest.
constexpr int moonChestsOfGift[] = {0, 1, 0, 1, 0, 0, 20};
std::array<SevenGiftItem, 7> GetSevenDaysGifts(const StructSevenDays& gifts);
