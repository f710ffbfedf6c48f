#pragma once
#include <cstdint>
#include <vector>

#include "game/data/ItemScheme.h"

class GameServer;
struct PlayerRecord;

// A fight against a player's recorded boss: of one who challenged it, or of two who met it in their
// dream.
struct Fight {
    std::int32_t challenger = 0, partner = 0;
    bool bossHasLost = false;
    std::int32_t score = 0;  // what it changed in the boss's season
    bool isRevenge = false, isRevengeable = false;
};

// Fights that one player fights alone are reported by the client. One that is never reported counts
// as lost: at the player's next start of its kind, or after a while. Until then a late report
// counts, and one of an attack until its day is decided.
enum class SoloFight { GuildAttack, RankedDuel };
void BeginFight(GameServer& server, std::int32_t player, SoloFight kind);
void EndFight(GameServer& server, std::int32_t player, SoloFight kind);
bool IsFighting(GameServer& server, std::int32_t player, SoloFight kind);
void ForfeitSilentFights(GameServer& server);

// In which nobody beats this player's boss.
double LeastSecondsToBeat(GameServer& server, const PlayerRecord& boss, ItemSchemeType worn,
                          const PlayerRecord& challenger);

// What losing means. Nothing when the result is known.
void LoseDuel(GameServer& server, PlayerRecord& player);
void LoseAttack(GameServer& server, PlayerRecord& player);

// Who waits as the boss at the end of these players' run: now and then somebody of about their
// level, mostly nobody. Then the map's own boss is there.
std::int32_t InvaderOf(GameServer& server, const std::vector<std::int32_t>& players);

// The boss's player will read of it.
void KeepFight(GameServer& server, PlayerRecord& boss, const Fight& fight);
