#pragma once
#include <filesystem>

#include "engine/anim/Machines.h"
#include "engine/net/Transport.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/battle/rooms/RoomPieces.h"
#include "game/data/SensitiveWords.h"
#include "game/data/Tables.h"

class App;
class BattleData;

// What battles go by. It is read once for all battles of a process, and none of them changes it.
struct BattleContent {
    // Throws ContentError for what is missing or broken.
    BattleContent(const Tables& tables, const std::filesystem::path& share);

    const Tables& tables;
    const PassGrids grids;
    const RoomPieces pieces;
    const StateMachines machines;
    const SensitiveWords words;
};

// Gives a peer all that it needs for battles. The app has its Data by then.
BattleData& RegisterBattleServices(App& app, const BattleContent& content);
