#pragma once
#include "engine/core/App.h"
#include "engine/core/Task.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/MatchData.h"
#include "game/battle/run/Role.h"

constexpr std::uint16_t localPort = 50000;  // of the battle server on the client's own machine

// Enters a battle in this role: the one that a search has found, or one without a server where the
// player is alone. False when there is none to enter; the player can try again then. Another call
// meanwhile does nothing.
Task<bool> Launch(App& app, Role role, MatchStruct found);
inline Task<bool> Launch(App& app, Role role) { return Launch(app, role, {}); }

// The same with this story, which the player fights alone. False, too, when a friend has called
// them to another battle meanwhile.
Task<bool> LaunchStory(App& app, MatchStoryStruct story);

// The same without a search before it. The player is told when it cannot be.
Task<> LaunchAtOnce(App& app, ModeType mode);

// The way of this client to the server of the battle that it enters.
BattleAccess AccessToBattle(const App& app);
