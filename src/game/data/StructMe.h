#pragma once
// The signed-in player's own account. Times are Unix seconds.
#include "game/data/Guild.h"
#include "game/data/ItemScheme.h"
#include "game/data/Promotion.h"
#include "game/data/StructAchievement.h"
#include "game/data/StructItem.h"
#include "game/data/StructProfile.h"
#include "game/data/TreasureItem.h"

struct StructSevenDays {           // the seven gifts for new players, who get at most one a day
    bool ongoing = false;          // false after the day on which the last gift was claimed
    std::int32_t days = 0;         // number of the current gift, from 1
    std::int32_t battleCount = 0;  // wins so far that count towards the current gift
    bool hasReceived = false;      // whether the current gift was claimed
    RECORD(StructSevenDays, ongoing, days, battleCount, hasReceived)
    bool operator==(const StructSevenDays&) const = default;
};

struct StructPromo {  // an item that the store offers to this player today
    std::int32_t itemId = 0;
    ItemType type{};
    std::int32_t price = 0;         // moon dust
    std::int32_t idReceipt = 0;     // id of the offer, which the client sends to buy it
    std::int32_t hasPurchased = 0;  // 1 once the player has bought the item
    RECORD(StructPromo, itemId, type, price, idReceipt, hasPurchased)
    bool operator==(const StructPromo&) const = default;
};

struct StructDream {               // counters and times, for example for chests, wins and gifts
    std::int64_t dream0 = 0;       // when star chest 0 was last opened
    std::int32_t legendCount = 0;  // moon chests opened since one gave a legendary item
    std::int32_t wishSuitId = 0;   // the legendary suit that the player wishes for; 0 if none
    // Moon chests opened since one last gave an item of the suit that was then wished for. Without
    // a wish, none are counted.
    std::int32_t wishCount = 0;
    std::int32_t moonChest0 = 0;  // moon chests that the player can open for free
    // Eight characters. The first four stand for the tasks for new players: "0" until it is done.
    std::string onboarding;
    std::int32_t purchaseDoubleState = 0;  // see HasPurchaseDouble; bit i stands for pack i
    std::int64_t dream1 = 0, dream2 = 0, dream3 = 0;  // when star chests 1 to 3 were last opened
    std::int64_t dream4 = 0, dream5 = 0;              // when star chests 4 and 5 were last opened
    // When moon chests were last opened, and how many on this game day. Daily gifts do not count.
    std::int64_t dreamMoon = 0;
    std::int32_t dreamMoonCount = 0;
    std::int64_t timeStamp = 0;  // start of the current game day
    std::int64_t battle = 0;     // time of the last battle that counted towards the daily limit
    // How many battles counted towards the daily limit of full rewards, on the day of the last one.
    std::int32_t battleCount = 0;
    std::int32_t taskCount = 0;  // wins that were not exchanged for chests yet
    std::int64_t card = 0;       // time at which the season card ends
    // When the free daily gift was last claimed, and that for owners of a season card.
    std::int64_t giftStar = 0, giftMoon = 0;
    std::int32_t gemChest = 0;  // gem chests that the player has won and not opened yet
    // Points from battles that were not exchanged for gem chests yet.
    std::int32_t gemCount = 0;
    RECORD(StructDream, dream0, legendCount, wishSuitId, wishCount, moonChest0, onboarding,
           purchaseDoubleState, dream1, dream2, dream3, dream4, dream5, dreamMoon, dreamMoonCount,
           timeStamp, battle, battleCount, taskCount, card, giftStar, giftMoon, gemChest, gemCount)
    bool operator==(const StructDream&) const = default;

    static constexpr int packCount = 6;
    // The first purchase of each pack of moon dust brings more than later ones: see
    // `listMoonDustDouble`. HasPurchaseDouble returns whether that is used up.
    bool HasPurchaseDouble(int pack) const { return purchaseDoubleState >> (pack & 31) & 1; }
    void SetPurchaseDouble(int pack) {
        if (pack >= 0 && pack < packCount) purchaseDoubleState |= 1 << pack;
    }
    bool HasAllPurchaseDouble() const { return purchaseDoubleState == (1 << packCount) - 1; }
};

struct StructRecharge {         // real money that the player has paid, in fen (0.01 yuan)
    std::int32_t total = 0;     // all payments
    std::int32_t received = 0;  // highest sum whose reward was claimed
    RECORD(StructRecharge, total, received)
    bool operator==(const StructRecharge&) const = default;
};

// Rewards for reaching player levels: free ones for everybody, and further ones for players who
// have bought the paid rewards.
struct StructLevelReward {
    std::int32_t paid = 0;          // highest level whose paid reward was claimed
    std::int32_t free = 0;          // highest level whose free reward was claimed
    std::int32_t unlockedPaid = 0;  // 1 once the player has bought the paid rewards
    std::int32_t legend5 = 0;       // 1 once the legendary item for this level was claimed
    std::int32_t legend15 = 0;
    std::int32_t legend25 = 0;
    RECORD(StructLevelReward, paid, free, unlockedPaid, legend5, legend15, legend25)
    bool operator==(const StructLevelReward&) const = default;
};

struct StructMe {
    StructProfile profile;
    std::vector<StructItem> item;
    std::vector<GemItem> gems;
    std::string versionForce;  // versions before this one must be updated
    // Version of the mini game that is under review. The mini game is the edition that runs inside
    // another app.
    std::string versionReviewedMini;
    std::int64_t timestamp = 0;  // start of the game day on which the game server sent the account
    StructSevenDays sevenDays;
    std::optional<Guild> guild;
    StructExclusiveAchievement exclusiveAchievement;
    std::vector<StructAchievement> achievements;
    std::vector<TreasureItem> pvpEnhanceTreasures;  // strengthen the boss that copies this player
    StructDream dream;
    std::vector<StructPromo> promoList;
    std::int64_t timeCreate = 0;
    StructRecharge recharge;
    StructLevelReward levelReward;
    std::string openId;                   // the player's id on the platform used for signing in
    PromotionActivity promotionActivity;  // id 0 if there is none
    ItemScheme itemScheme;
    bool onlineVisible = false;  // whether friends can see that the player is online
    // Which trail of fire the player leaves in battles, 1 to 4: a prize for a good rank in the last
    // season of ranked duels or of the guild war. 0 if there is none.
    std::int32_t honor = 0;
    // Whether the player can return to a battle during which the app was closed. Only set when the
    // account is loaded after a sign-in or a start of the app (InfoMeRequest::isSignIn).
    bool canReturnToBattle = false;
    RECORD(StructMe, profile, item, gems, versionForce, versionReviewedMini, timestamp, sevenDays,
           guild, exclusiveAchievement, achievements, pvpEnhanceTreasures, dream, promoList,
           timeCreate, recharge, levelReward, openId, promotionActivity, itemScheme, onlineVisible,
           honor, canReturnToBattle)
    bool operator==(const StructMe&) const = default;
};
