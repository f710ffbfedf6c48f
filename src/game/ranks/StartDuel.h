#pragma once
#include "engine/core/Task.h"

class App;

// A ranked duel against that player's recorded boss. The day's later ones cost star dust. With the
// record of a fight that was lost to that player, it makes good for it. The player is told when it
// cannot be.
Task<> StartDuel(App& app, int enemyUserId, int revengeRecordId = 0);
