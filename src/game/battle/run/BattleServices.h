#pragma once
#include <filesystem>

#include "engine/anim/StateMachines.h"
#include "engine/net/Transport.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/battle/rooms/RoomPieces.h"
#include "game/data/SensitiveWords.h"
#include "game/data/Tables.h"

class App;
class BattleData;

// The content that battles read. It is loaded once for all battles of a process and never changes.
struct BattleContent {
    // Throws ContentError if something is missing or invalid.
    BattleContent(const Tables& tables, const std::filesystem::path& resourceFolder);

    const Tables& tables;
    const PassGrids grids;
    const RoomPieces roomPieces;
    const StateMachines machines;        // animations and attacks
    const SensitiveWords words;          // words that players must not write
    const Net::ProtocolVersion version;  // see ComputeProtocolVersion
};

// Adds services that battles need to the app of a peer. The app must already have its Data.
BattleData& RegisterBattleServices(App& app, const BattleContent& content);
