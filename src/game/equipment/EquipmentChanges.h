#pragma once
#include "game/account/AccountState.h"
#include "game/account/requests/EquipmentRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/ItemScheme.h"

// Apply changes to an account, such as an equipped item. The game server and the phone call the
// same functions.

void ApplyChange(const AccountState& account, const EquipRequest& request, NoData);
void ApplyChange(const AccountState& account, const UnloadRequest& request, NoData);
void ApplyChange(const AccountState& account, const UseItemSchemeRequest& request, NoData);
void ApplyChange(const AccountState& account, const GemSlotsUnlockRequest& request, NoData);
void ApplyChange(const AccountState& account, const AttachOrReplaceGemRequest& request, NoData);
void ApplyChange(const AccountState& account, const UnInlayGemRequest& request, NoData);
void ApplyChange(const AccountState& account, const SetMedalRequest& request, NoData);
void ApplyChange(const AccountState& account, const VerifyAchievementRequest& request, NoData);
void ApplyChange(const AccountState& account, const WearAchievementRequest& request, NoData);
void ApplyChange(const AccountState& account, const UpdateEnhanceTreasuresRequest& request, NoData);

int GetQuality(const Tables& tables, const StructItem& item);  // 0 if the item is unknown
// Returns the total score of the items in the loadout that the player uses for `purpose`.
std::int32_t GetEquipScore(const Tables& tables, const StructMe& me,
                           ItemSchemeType purpose = ItemSchemeType::Equip);
