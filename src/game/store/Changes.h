#pragma once
#include "game/account/Ledger.h"
#include "game/account/requests/RankedRequests.h"
#include "game/account/requests/StoreRequests.h"

// What opened chests, purchases and claimed rewards do to an account.

void Book(const Ledger& account, const BuyRequest& ask, const StoreDex& drawn);
void Book(const Ledger& account, const GachaMoonChestRequest& ask, const StoreDex& drawn);
void Book(const Ledger& account, const UpdateWishSuitIdRequest& ask, Nothing);
void Book(const Ledger& account, const BuyStarRequest& ask, const StructUserRaw& answer);
void Book(const Ledger& account, const BuyPromoRequest& ask, Nothing);
void Book(const Ledger& account, const BuyGemCaseRequest& ask, const GemsData& drawn);

void Book(const Ledger& account, const GiftFreeRequest& ask, const StoreDex& drawn);
void Book(const Ledger& account, const GiftPaidRequest& ask, const StoreDex& drawn);
void Book(const Ledger& account, const ClaimStarGiftOfSevenRequest& ask,
          const SevenDaysGiftStar& drawn);
void Book(const Ledger& account, const ClaimMoonGiftOfSevenRequest& ask,
          const SevenDaysGiftMoon& chests);

void Book(const Ledger& account, const GetLevelMoonRewardRequest& ask, const BasicClass& moon);
void Book(const Ledger& account, const GetSeasonalRankMoonRewardRequest& ask,
          const BasicClass& moon);
void Book(const Ledger& account, const LevelRewardReceiveRequest& ask, const BasicClass&);
void Book(const Ledger& account, const SeasonalRankRewardReceiveRequest& ask, const BasicClass&);
void Book(const Ledger& account, const RechargeReceiveRequest& ask, const BasicClass& sum);
void Book(const Ledger& account, const GetSeasonalRankTaskRewardRequest& ask,
          const BasicClass& moon);
void Book(const Ledger& account, const PickupPromotionItemRequest& ask,
          const PromotionItemRewardResponse& answer);

// Pieces that were drawn, with the dust for copies beyond a piece's highest level, and the counters
// of the moon chests.
void TakeDraw(StructMe& me, const StoreDex& drawn);
