#pragma once
#include "game/account/Ledger.h"
#include "game/account/requests/EquipmentRequests.h"
#include "game/account/requests/RankedRequests.h"

// What players do with their equipment, gems and achievements.

void Book(const Ledger& account, const EquipRequest& ask, Nothing);
void Book(const Ledger& account, const UnloadRequest& ask, Nothing);
void Book(const Ledger& account, const UseItemSchemeRequest& ask, Nothing);
void Book(const Ledger& account, const GemSlotsUnlockRequest& ask, Nothing);
void Book(const Ledger& account, const AttachOrReplaceGemRequest& ask, Nothing);
void Book(const Ledger& account, const UnInlayGemRequest& ask, Nothing);
void Book(const Ledger& account, const SetMedalRequest& ask, Nothing);
void Book(const Ledger& account, const VerifyAchievementRequest& ask, Nothing);
void Book(const Ledger& account, const WearAchievementRequest& ask, Nothing);
void Book(const Ledger& account, const UpdateEnhanceTreasuresRequest& ask, Nothing);

int QualityOf(const Tables& tables, const StructItem& item);  // 0 for an unknown piece
// Of what the player wears for it.
std::int32_t CountEquipScore(const Tables& tables, const StructMe& me,
                             ItemSchemeType purpose = ItemSchemeType::Equip);
