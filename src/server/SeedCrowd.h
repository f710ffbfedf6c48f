#pragma once

class GameServer;

// Adds this many players to the test accounts, to measure the speed of a server with many accounts.
// Many of them have friends, guilds and duels. They sign in with names such as "crowd100".
//
// The server may have loaded lists of all players before, so start it again afterwards.
void AddCrowd(GameServer& server, int playerCount);
