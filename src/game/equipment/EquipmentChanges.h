#pragma once
#include "game/account/AccountState.h"
#include "game/account/requests/EquipmentRequests.h"
#include "game/account/requests/RankedRequests.h"

// Apply changes of equipment, gems and achievements to an account. The game server and the phone
// call the same functions.

void ApplyChange(const AccountState& account, const EquipRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const UnloadRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const UseItemSchemeRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const GemSlotsUnlockRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const AttachOrReplaceGemRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const UnInlayGemRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const SetMedalRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const VerifyAchievementRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const WearAchievementRequest& ask, Nothing);
void ApplyChange(const AccountState& account, const UpdateEnhanceTreasuresRequest& ask, Nothing);

int QualityOf(const Tables& tables, const StructItem& item);  // 0 if the item is unknown
// Returns the total score of the items in the loadout that the player uses for `purpose`.
std::int32_t GetEquipScore(const Tables& tables, const StructMe& me,
                           ItemSchemeType purpose = ItemSchemeType::Equip);
