#pragma once
#include "engine/core/App.h"
#include "engine/core/Task.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/MatchData.h"
#include "game/data/Data.h"

constexpr std::uint16_t localPort = 50000;  // of the battle server on the client's own machine

// Enters the next battle: the one that matchmaking has found, or one without a server where the
// player is alone. False when there is none to enter; the player can try again then. Another call
// meanwhile does nothing.
Task<bool> Launch(App& app);

// The same with this story, which the player fights alone. False, too, when a friend has called
// them to another battle meanwhile.
Task<bool> LaunchStory(App& app, MatchStoryStruct story);

// The same in this mode, without a search before it. The player is told when it cannot be.
Task<> LaunchAtOnce(App& app, ModeType mode);

// The way of this client to the server of the battle that it enters.
BattleAccess AccessToBattle(const App& app);
