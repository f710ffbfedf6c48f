#include "game/store/SevenDays.h"

static GiftState StateOf(int day, const StructSevenDays& gifts) {
    if (!gifts.ongoing) return GiftState::Locked;
    const bool isReady = gifts.battleCount >= winsForGift, isTaken = isReady && gifts.hasReceived;
    if (day < gifts.days) return GiftState::UnlockClaimed;
    if (day > gifts.days)
        return isTaken && day == gifts.days + 1 ? GiftState::PendingUnlock : GiftState::Locked;
    if (isTaken) return GiftState::UnlockClaimed;
    return isReady ? GiftState::UnlockPendingClaimed : GiftState::UnlockUnableClaimed;
}

std::array<SevenGiftItem, 7> SevenGifts(const StructSevenDays& gifts) {
    std::array<SevenGiftItem, 7> items;
    for (int day = 1; day <= int(items.size()); ++day) {
        const bool isMoon = moonChestsOfGift[day - 1] > 0;
        const GiftState state = StateOf(day, gifts);
        items[day - 1] = {day, isMoon ? GiftItemType::Moon : GiftItemType::Star, state,
                          state == GiftState::UnlockUnableClaimed ? gifts.battleCount : 0};
    }
    return items;
}
