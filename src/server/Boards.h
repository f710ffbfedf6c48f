#pragma once

class GameServer;

// The boards of the level and of the equipment stand from one morning to the next. The game's first
// are made when somebody looks at them.
void SettleBoards(GameServer& server);
