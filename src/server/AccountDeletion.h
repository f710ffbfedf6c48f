#pragma once
#include <cstdint>

class GameServer;
struct PlayerRecord;

// Deletes an account: signs the player out on all phones, removes them from their guild and team,
// and hides their profile from other players. They can restore the account for 60 days.
void DeactivateAccount(GameServer& server, PlayerRecord& player);
// Restores the account if it was deleted. Returns false if its 60 days are over.
bool RestoreAccount(GameServer& server, std::int32_t player);
// Deletes the data of accounts that were deleted more than 60 days ago. Each call may delete only
// a part of it. Call this between requests.
void PurgeDeletedAccounts(GameServer& server);
