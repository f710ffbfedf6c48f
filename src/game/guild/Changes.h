#pragma once
#include "game/account/Ledger.h"
#include "game/account/requests/GuildRequests.h"

// What a leader writes of the guild.
struct GuildText {
    int flag;  // in the request
    std::string GuildUpdateRequest::*asked;
    std::string Guild::*held;
};
constexpr GuildText guildTexts[] = {{1, &GuildUpdateRequest::guildName, &Guild::name},
                                    {2, &GuildUpdateRequest::guildAnnounce, &Guild::announce},
                                    {4, &GuildUpdateRequest::guildAvatar, &Guild::avatar}};

// What a player's guild does to their account.

void Book(const Ledger& account, const GuildCreateRequest& ask, const GuildResponse& founded);
void Book(const Ledger& account, const GuildUpdateRequest& ask, const GuildResponse&);
void Book(const Ledger& account, const GuildExitRequest& ask, const GuildResponse&);
void Book(const Ledger& account, const GuildDisbandRequest& ask, const GuildResponse&);
void Book(const Ledger& account, const GuildGiftFreeRequest& ask, const StoreDex& drawn);
void Book(const Ledger& account, const GuildGiftPaidRequest& ask, const StoreDex& drawn);
void Book(const Ledger& account, const GuildRewardProgressClaimRequest& ask,
          const BasicClass& moon);
void TakeReward(GuildStats& member);  // that part of it which needs no answer
