#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "game/battle/run/stories/GuildWarInfo.h"

struct StructUser;

enum class TeamPlayMode { None, PVE, SNOWBALL };

// The battle that a peer enters or plays: its room and server.
struct MatchStruct {
    std::int32_t roomId = 0;
    std::string ip;
    std::uint16_t port = 0;
    std::int32_t seed = 0;  // of all chance in the battle
    std::int32_t userIdP1 = 0, userIdP2 = 0;
    std::string matchRoomId;  // as the matchmaker calls the room
    TeamPlayMode mode{};
    std::string secret;  // by which the player proves to the server who it is
};

// The story that it is, if it is one. Ranked duels and attacks on guilds run as stories too.
struct MatchStoryStruct {
    std::int32_t storyId = 0;
    std::int32_t storyEnemyUserId = 0;                // whom a ranked duel is against
    std::int32_t revengeRecordId = 0;                 // the lost duel that it is to make good
    std::vector<std::shared_ptr<StructUser>> bosses;  // recorded players; see BattleRoom
    GuildWarInfo attack;                              // what one on a guild begins with
};

struct MatchData {
    MatchStruct info;
    MatchStoryStruct infoStory;
    bool isInOrEnteringBattleScene = false;
};
