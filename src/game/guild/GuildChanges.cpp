#include "game/guild/GuildChanges.h"

#include "engine/core/Unicode.h"
#include "game/data/AddClamped.h"
#include "game/data/GuildRules.h"
#include "game/data/GuildStats.h"
#include "game/data/StructMe.h"

void ApplyChange(const AccountState& account, const GuildCreateRequest&,
                 const GuildResponse& response) {
    account.me.profile.moon -= guildPriceMoon;
    account.me.guild = response.guild;
}

void ApplyChange(const AccountState& account, const GuildUpdateRequest& request,
                 const GuildResponse&) {
    for (const auto& [flag, requestField, guildField] : editableGuildTexts) {
        const std::string& text = request.*requestField;
        if (account.me.guild && request.flag & flag)
            (*account.me.guild).*guildField =
                guildField == &Guild::name ? NormalizeName(text) : text;
    }
}

void ApplyChange(const AccountState& account, const GuildExitRequest&, const GuildResponse&) {
    account.me.guild.reset();
}

void ApplyChange(const AccountState& account, const GuildDisbandRequest&, const GuildResponse&) {
    account.me.guild.reset();
}

void ApplyChange(const AccountState& account, const SetGuildMuteRequest& request, NoData) {
    account.guild.hasMutedChat = request.willMute;
}

void ResetRewardProgress(GuildStats& member) { member.rewardProgress %= fullGuildProgress; }

void ApplyChange(const AccountState& account, const GuildRewardProgressClaimRequest&,
                 const BasicClass& response) {
    ResetRewardProgress(account.guild);
    AddClamped(account.me.profile.moon, response.ToNumber().value_or(0));
}
