#pragma once
#include "game/account/AccountState.h"
#include "game/account/requests/GuildRequests.h"

// What a leader writes of the guild.
struct GuildTextField {
    int flag;  // in the request
    std::string GuildUpdateRequest::*requestField;
    std::string Guild::*guildField;
};
constexpr GuildTextField guildTexts[] = {{1, &GuildUpdateRequest::guildName, &Guild::name},
                                         {2, &GuildUpdateRequest::guildAnnounce, &Guild::announce},
                                         {4, &GuildUpdateRequest::guildAvatar, &Guild::avatar}};

// What a player's guild does to their account.

void ApplyChange(const AccountState& account, const GuildCreateRequest& ask,
                 const GuildResponse& founded);
void ApplyChange(const AccountState& account, const GuildUpdateRequest& ask, const GuildResponse&);
void ApplyChange(const AccountState& account, const GuildExitRequest& ask, const GuildResponse&);
void ApplyChange(const AccountState& account, const GuildDisbandRequest& ask, const GuildResponse&);
void ApplyChange(const AccountState& account, const GuildGiftFreeRequest& ask,
                 const StoreDex& drawn);
void ApplyChange(const AccountState& account, const GuildGiftPaidRequest& ask,
                 const StoreDex& drawn);
void ApplyChange(const AccountState& account, const GuildRewardProgressClaimRequest& ask,
                 const BasicClass& moon);
void ResetRewardProgress(GuildStats& member);  // that part of it which needs no answer
