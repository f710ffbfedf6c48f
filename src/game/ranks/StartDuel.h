#pragma once
#include "engine/core/Task.h"

class App;

// Starts a ranked duel against the boss that copies `enemyUserId`, one of the offered opponents.
// With `revengeRecordId` it is a rematch for that lost fight. It costs star dust if the player has
// used up today's free duels. If it cannot start, the player sees a message.
Task<> StartDuel(App& app, int enemyUserId, int revengeRecordId = 0);
