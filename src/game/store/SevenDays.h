#pragma once
#include <array>

#include "game/data/StructMe.h"

// The gifts of a player's first week, in their order. Each is taken after so many wins, and the
// next one waits until the day after.
enum class GiftItemType { Star, Moon };  // the dust of its chest
enum class GiftState {
    Locked,
    PendingUnlock,  // tomorrow
    UnlockUnableClaimed,
    UnlockPendingClaimed,
    UnlockClaimed
};

struct SevenGiftItem {
    int day;  // from 1
    GiftItemType type;
    GiftState state;
    int progress;  // wins
};

constexpr int winsForGift = 7;
constexpr int moonChestsOfGift[] = {0, 1, 0, 1, 0, 0, 20};  // by day; without, a star chest
std::array<SevenGiftItem, 7> SevenGifts(const StructSevenDays& gifts);
