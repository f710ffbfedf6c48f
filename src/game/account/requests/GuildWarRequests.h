#pragma once
#include "game/account/requests/EmptyRequest.h"
#include "game/data/GuildDetail.h"
#include "game/data/GuildWar.h"

using GuildPkSeasonInfoGetRequest = EmptyRequest<"/api/guild/war", GuildPkSeason>;

struct Guilds4PkResponse {  // one page of the ranking in the guild war
    std::vector<Guild4Pk> rankInfos;
    RECORD(Guilds4PkResponse, rankInfos)
};

struct Guilds4PkListGetRequest {
    static constexpr std::string_view path = "/api/guild/war/list";
    using Data = Guilds4PkResponse;
    std::int32_t offset = 0;  // rank of the last guild that the client has already loaded
    RECORD(Guilds4PkListGetRequest, offset)
};

// Who defends the guild in the guild war. `selected` is set for the members who defend it today, or
// tomorrow if it has no opponent today. `tomorrow` is only filled if the defenders can be different
// tomorrow.
struct GuildPkDefenceResponse {
    std::vector<GuildMember> members;    // all members, not only defenders
    std::vector<std::int32_t> tomorrow;  // user IDs
    RECORD(GuildPkDefenceResponse, members, tomorrow)
};

using GuildPkDefenceGetRequest = EmptyRequest<"/api/guild/war/defense", GuildPkDefenceResponse>;

struct GuildPkDefenceSetRequest {  // chooses who defends the guild in the guild war
    static constexpr std::string_view path = "/api/guild/war/defense/set";
    using Data = NoData;
    std::vector<std::int32_t> members;
    RECORD(GuildPkDefenceSetRequest, members)
};

struct GuildPkReportGetRequest {
    static constexpr std::string_view path = "/api/guild/war/log";
    using Data = GuildPkReport;
    static constexpr std::int32_t maxOffset = 2;  // the oldest report that clients can request
    std::int32_t offset = 0;  // which report: 0 for the guild's latest match, 1 for the one before
    RECORD(GuildPkReportGetRequest, offset)
};

struct GuildPkUnreadResponse {
    // Fights against the guild's defenders since the player joined the guild or last opened the
    // guild war. One attack can consist of several fights.
    std::int32_t content = 0;
    RECORD(GuildPkUnreadResponse, content)
};

using GuildPkUnreadRequest = EmptyRequest<"/api/guild/war/unread", GuildPkUnreadResponse>;

struct GuildPkBattleStartRequest {  // starts an attack in the guild war
    static constexpr std::string_view path = "/api/guild/war/battle/start";
    using Data = GuildPkBattle;
    std::int32_t version = 0;
    RECORD(GuildPkBattleStartRequest, version)
};

struct GuildPkBattleResultRequest {  // reports the result of an attack in the guild war
    static constexpr std::string_view path = "/api/guild/war/battle/result";
    using Data = NoData;
    std::int32_t attackScore = 0;   // points that the attack brings the attacking guild
    std::int32_t defenseScore = 0;  // points that the attack brings the defending guild
    std::string token;              // from the response to GuildPkBattleStartRequest
    std::string state;              // a ResultStateReq as JSON
    std::string sign;               // from SignBattleResult
    // Debuffs that the current defender keeps for the next attack, as "id:count+id:count".
    std::string buff;
    std::string defenseScoreDetail;  // `defenseScore`, split by defender
    RECORD(GuildPkBattleResultRequest, attackScore, defenseScore, token, state, sign, buff,
           defenseScoreDetail)
};

struct TreasureListData {  // treasures that the player has chosen for defending the guild
    std::vector<TreasureItem> treasures;
    RECORD(TreasureListData, treasures)
};

using GetGuildWarTreasureRequest = EmptyRequest<"/api/guild/war/treasure/get", TreasureListData>;

struct UpdateGuildWarTreasureRequest {  // chooses the treasures for defending the guild
    static constexpr std::string_view path = "/api/guild/war/treasure/set";
    using Data = NoData;
    std::vector<std::int32_t> treasure;
    RECORD(UpdateGuildWarTreasureRequest, treasure)
};
