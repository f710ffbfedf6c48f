#pragma once
#include "game/account/AccountState.h"
#include "game/account/requests/EquipmentRequests.h"
#include "game/account/requests/RankedRequests.h"

// What players do with their equipment, gems and achievements.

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

int QualityOf(const Tables& tables, const StructItem& item);  // 0 for an unknown piece
// Of what the player wears for it.
std::int32_t GetEquipScore(const Tables& tables, const StructMe& me,
                           ItemSchemeType purpose = ItemSchemeType::Equip);
