#pragma once
#include <cstdint>

class GameServer;

int GetGuildWarRankOf(GameServer& server, std::int32_t guild);
