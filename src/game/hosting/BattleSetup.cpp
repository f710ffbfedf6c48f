#include "game/hosting/BattleSetup.h"

std::string FormatBattleForLog(const StructInfos& room) {
    std::string text = "battle " + std::to_string(room.room);
    if (room.P1) text += " of player " + std::to_string(room.P1->profile.user);
    if (room.P2) text += " and player " + std::to_string(room.P2->profile.user);
    return text;
}
