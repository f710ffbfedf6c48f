#pragma once
#include "engine/core/App.h"
#include "engine/core/Task.h"
#include "game/session/BattleScene.h"

// Enters the next battle: the one that matchmaking has found, or one without a server where the
// player is alone. False when there is none to enter; the player can try again then. Another call
// meanwhile does nothing.
Task<bool> Launch(App& app);

// The way of this client to the server of the battle that it enters.
BattleAccess AccessToBattle(const App& app);
