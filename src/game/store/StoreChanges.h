#pragma once
#include "game/account/AccountState.h"
#include "game/account/requests/GuildRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/account/requests/StoreRequests.h"

// Apply opened chests, purchases and claimed rewards to an account.

void ApplyChange(const AccountState& account, const BuyRequest& request, const StoreDex& drawn);
void ApplyChange(const AccountState& account, const GachaMoonChestRequest& request,
                 const StoreDex& drawn);
void ApplyChange(const AccountState& account, const UpdateWishSuitIdRequest& request, NoData);
void ApplyChange(const AccountState& account, const BuyStarRequest& request,
                 const StructUserRaw& response);
void ApplyChange(const AccountState& account, const BuyPromoRequest& request, NoData);
void ApplyChange(const AccountState& account, const BuyGemCaseRequest& request,
                 const GemsData& drawn);

void ApplyChange(const AccountState& account, const GiftFreeRequest& request,
                 const StoreDex& drawn);
void ApplyChange(const AccountState& account, const GiftPaidRequest& request,
                 const StoreDex& drawn);
void ApplyChange(const AccountState& account, const GuildGiftFreeRequest& request,
                 const StoreDex& chestContents);
void ApplyChange(const AccountState& account, const GuildGiftPaidRequest& request,
                 const StoreDex& chestContents);
void ApplyChange(const AccountState& account, const ClaimStarGiftOfSevenRequest& request,
                 const SevenDaysGiftStar& drawn);
void ApplyChange(const AccountState& account, const ClaimMoonGiftOfSevenRequest& request,
                 const SevenDaysGiftMoon& chests);

void ApplyChange(const AccountState& account, const GetLevelMoonRewardRequest& request,
                 const BasicClass& moon);
void ApplyChange(const AccountState& account, const GetSeasonalRankMoonRewardRequest& request,
                 const BasicClass& moon);
void ApplyChange(const AccountState& account, const LevelRewardReceiveRequest& request,
                 const BasicClass&);
void ApplyChange(const AccountState& account, const SeasonalRankRewardReceiveRequest& request,
                 const BasicClass&);
void ApplyChange(const AccountState& account, const RechargeReceiveRequest& request,
                 const BasicClass& sum);
void ApplyChange(const AccountState& account, const GetSeasonalRankTaskRewardRequest& request,
                 const BasicClass& moon);
void ApplyChange(const AccountState& account, const PickupPromotionItemRequest& request,
                 const PromotionItemRewardResponse& response);

// Adds drawn items and refunded dust to an account, and updates the counters for guaranteed items.
void ApplyChestDraw(StructMe& me, const StoreDex& drawn);
