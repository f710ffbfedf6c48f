#pragma once
#include "game/account/AccountState.h"
#include "game/account/requests/GuildRequests.h"

// A text of the guild that its leader can change.
struct GuildTextField {
    int flag;  // bit in `GuildUpdateRequest::flag`
    std::string GuildUpdateRequest::*requestField;
    std::string Guild::*guildField;
};
constexpr GuildTextField guildTexts[] = {{1, &GuildUpdateRequest::guildName, &Guild::name},
                                         {2, &GuildUpdateRequest::guildAnnounce, &Guild::announce},
                                         {4, &GuildUpdateRequest::guildAvatar, &Guild::avatar}};

// These apply an accepted guild request to the player's account, on the game server and on the
// phone.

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
void ResetRewardProgress(GuildStats& member);  // keeps the progress beyond a full reward
