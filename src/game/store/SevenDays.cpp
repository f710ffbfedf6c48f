#include "game/store/SevenDays.h"

#include "game/data/StructMe.h"

static GiftState GetGiftState(int day, const StructSevenDays& gifts) {
    if (!gifts.ongoing) return GiftState::Locked;
    const bool isReady = gifts.battleCount >= winsForGift, isClaimed = isReady && gifts.hasReceived;
    if (day < gifts.days) return GiftState::UnlockClaimed;
    if (day > gifts.days)
        return isClaimed && day == gifts.days + 1 ? GiftState::PendingUnlock : GiftState::Locked;
    if (isClaimed) return GiftState::UnlockClaimed;
    return isReady ? GiftState::UnlockPendingClaimed : GiftState::UnlockUnableClaimed;
}

std::array<SevenGiftItem, 7> GetSevenDaysGifts(const StructSevenDays& gifts) {
    std::array<SevenGiftItem, 7> items;
    for (int day = 1; day <= int(items.size()); ++day) {
        const bool isMoon = moonChestsOfGift[day - 1] > 0;
        const GiftState state = GetGiftState(day, gifts);
        items[day - 1] = {day, isMoon ? GiftItemType::Moon : GiftItemType::Star, state,
                          state == GiftState::UnlockUnableClaimed ? gifts.battleCount : 0};
    }
    return items;
}
