#pragma once
#include "game/account/AccountState.h"
#include "game/account/requests/RankedRequests.h"
#include "game/account/requests/StoreRequests.h"

// Apply opened chests, purchases and claimed rewards to an account. The game server and the phone
// call the same functions.

void ApplyChange(const AccountState& account, const BuyRequest& ask, const StoreDex& drawn);
void ApplyChange(const AccountState& account, const GachaMoonChestRequest& ask,
                 const StoreDex& drawn);
void ApplyChange(const AccountState& account, const UpdateWishSuitIdRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const BuyStarRequest& ask,
                 const StructUserRaw& answer);
void ApplyChange(const AccountState& account, const BuyPromoRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const BuyGemCaseRequest& ask, const GemsData& drawn);

void ApplyChange(const AccountState& account, const GiftFreeRequest& ask, const StoreDex& drawn);
void ApplyChange(const AccountState& account, const GiftPaidRequest& ask, const StoreDex& drawn);
void ApplyChange(const AccountState& account, const ClaimStarGiftOfSevenRequest& ask,
                 const SevenDaysGiftStar& drawn);
void ApplyChange(const AccountState& account, const ClaimMoonGiftOfSevenRequest& ask,
                 const SevenDaysGiftMoon& chests);

void ApplyChange(const AccountState& account, const GetLevelMoonRewardRequest& ask,
                 const BasicClass& moon);
void ApplyChange(const AccountState& account, const GetSeasonalRankMoonRewardRequest& ask,
                 const BasicClass& moon);
void ApplyChange(const AccountState& account, const LevelRewardReceiveRequest& ask,
                 const BasicClass&);
void ApplyChange(const AccountState& account, const SeasonalRankRewardReceiveRequest& ask,
                 const BasicClass&);
void ApplyChange(const AccountState& account, const RechargeReceiveRequest& ask,
                 const BasicClass& sum);
void ApplyChange(const AccountState& account, const GetSeasonalRankTaskRewardRequest& ask,
                 const BasicClass& moon);
void ApplyChange(const AccountState& account, const PickupPromotionItemRequest& ask,
                 const PromotionItemRewardResponse& answer);

// Adds drawn items to an account, refunds copies beyond an item's highest level in dust, and
// updates the counters for guaranteed items.
void ApplyDraw(StructMe& me, const StoreDex& drawn);
