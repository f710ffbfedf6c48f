#pragma once
#include <string>
#include <vector>

class GameServer;

// Fills an empty database with test accounts at every stage of the game, and with other players, so
// that each screen has something to show. Later calls change nothing. Throws if the database
// already contains other players. Returns one line for each test account: the name to sign in with
// and a description.
std::vector<std::string> CreateTestAccounts(GameServer& server);
