#include "game/store/SevenDays.h"

#include "game/store/Chests.h"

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
        const bool isMoon = day == 2 || day == 4 || day == 7;
        const GiftState state = StateOf(day, gifts);
        items[day - 1] = {day, isMoon ? GiftItemType::Moon : GiftItemType::Star, state,
                          state == GiftState::UnlockUnableClaimed ? gifts.battleCount : 0};
    }
    return items;
}

std::string SevenDaysRules(int playerLevel) {
    return "第 1、3、5、6 天可获得 <sprite name=\"star\">星尘宝箱\n"
           "包含 7 个装备，其中 <color=#6CC5EE>稀有</color> 概率 16%\n"
           "<color=#AC91FF>史诗</color> 概率随你的等级成长\n"
           "（当前为 " +
           std::to_string(EpicPercent(playerLevel)) +
           "%）\n\n"
           "第 2、4 天可获得 1 个 <sprite name=\"moon\">月尘宝箱\n"
           "6.8% 概率包含 1 <color=#FFA867>传说</color> 装备\n"
           "必定包含 1 <color=#AC91FF>史诗</color> 及以上装备\n\n"
           "第 7 天可获得 20 个 <sprite name=\"moon\">月尘宝箱\n"
           "每个宝箱有 6.8% 概率开出 <color=#FFA867>传说</color> 装备\n"
           "必定包含 20 <color=#AC91FF>史诗</color> 及以上装备";
}
