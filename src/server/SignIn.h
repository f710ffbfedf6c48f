#pragma once
#include <string_view>

class GameServer;
struct PlayerRecord;

PlayerRecord& AddPlayer(GameServer& server, std::string_view openId);
