#pragma once
#include "game/account/requests/EmptyRequest.h"
#include "game/account/requests/GuildRequests.h"
#include "game/data/GuildDetail.h"

// Requests about the members of a guild, and about players who apply to join it.

struct GuildApplyResponse {
    GuildApply guildApply;
    RECORD(GuildApplyResponse, guildApply)
};

struct GuildAppliesResponse {
    std::vector<GuildApplyDetail> guildApplyList;
    RECORD(GuildAppliesResponse, guildApplyList)
};

struct GuildKickMemberRequest {
    static constexpr std::string_view path = "/api/guild/kick";
    using Data = GuildResponse;
    std::int32_t guildId = 0, memberId = 0;
    std::int32_t version = 1;
    RECORD(GuildKickMemberRequest, guildId, memberId, version)
};

struct GuildDetailGetRequest {
    static constexpr std::string_view path = "/api/guild/detail";
    using Data = GuildDetail;
    std::int32_t guildId = 0;
    bool slimMode = false;  // true: the response does not contain the members
    RECORD(GuildDetailGetRequest, guildId, slimMode)
};

struct GuildApplyCreateRequest {  // asks to join a guild
    static constexpr std::string_view path = "/api/guild/apply/create";
    using Data = GuildApplyResponse;
    std::int32_t guildId = 0;
    bool isNiceId = false;  // `guildId` contains Guild::niceId, the number that players see
    std::int32_t version = 1;
    RECORD(GuildApplyCreateRequest, guildId, isNiceId, version)
};

struct GuildApplyListRequest {  // loads a page of applications to join the guild
    static constexpr std::string_view path = "/api/guild/apply/list";
    using Data = GuildAppliesResponse;
    std::int32_t guildId = 0;
    std::int32_t lastApplyId = 0;  // the last application that was already loaded
    RECORD(GuildApplyListRequest, guildId, lastApplyId)
};

struct GuildApplyApproveRequest {
    static constexpr std::string_view path = "/api/guild/apply/approve";
    using Data = GuildApplyResponse;
    std::int32_t applyId = 0;
    std::int32_t version = 1;
    RECORD(GuildApplyApproveRequest, applyId, version)
};

// Requests the number of new applications. It is 0 for players who do not lead a guild.
struct GuildApplyUnreadCountRequest {
    static constexpr std::string_view path = "/api/guild/apply/unread";
    using Data = BasicClass;
    std::int32_t lastApplyId = 0;  // id of the last application that was read
    RECORD(GuildApplyUnreadCountRequest, lastApplyId)
};

// Clients up to version 1.5.0 ask for the announcement of a new member. Now the game server makes
// it itself.
struct GroupJoinSendMessageRequest {
    static constexpr std::string_view path = "/api/guild/apply/message";
    using Data = NoData;
    std::int32_t userIdJoined = 0;
    RECORD(GroupJoinSendMessageRequest, userIdJoined)
};

struct GuildLeaderTransferRequest {
    static constexpr std::string_view path = "/api/guild/leader/transfer";
    using Data = NoData;
    std::int32_t userIdTo = 0;
    RECORD(GuildLeaderTransferRequest, userIdTo)
};
