#pragma once
#include <array>

struct StructSevenDays;

// The seven gifts for new players. Each gift needs `winsForGift` wins. After it was claimed, the
// next one is available on the following day.

enum class GiftItemType { Star, Moon };  // a gift is one star chest, or one or more moon chests
enum class GiftState {
    Locked,
    PendingUnlock,  // will be unlocked tomorrow
    UnlockUnableClaimed,
    UnlockPendingClaimed,
    UnlockClaimed
};

struct SevenGiftItem {
    int day;  // number of the gift, 1 to 7
    GiftItemType type;
    GiftState state;
    int progress;  // wins for this gift so far; 0 unless `state` is UnlockUnableClaimed
};

constexpr int winsForGift = 7;
// Number of moon chests in each gift. 0 means that the gift is a star chest.
constexpr int moonChestsOfGift[] = {0, 1, 0, 1, 0, 0, 20};
std::array<SevenGiftItem, 7> GetSevenDaysGifts(const StructSevenDays& gifts);
