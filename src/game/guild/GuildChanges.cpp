#include "game/guild/GuildChanges.h"

#include "engine/core/Unicode.h"
#include "game/data/AddClamped.h"
#include "game/data/GuildRules.h"
#include "game/store/StoreChanges.h"

void ApplyChange(const AccountState& account, const GuildCreateRequest&,
                 const GuildResponse& founded) {
    account.me.profile.moon -= guildPriceMoon;
    account.me.guild = founded.guild;
}

void ApplyChange(const AccountState& account, const GuildUpdateRequest& ask, const GuildResponse&) {
    for (const auto& [flag, asked, held] : guildTexts) {
        const std::string& text = ask.*asked;
        if (account.me.guild && ask.flag & flag)
            (*account.me.guild).*held = held == &Guild::name ? NormalizeName(text) : text;
    }
}

void ApplyChange(const AccountState& account, const GuildExitRequest&, const GuildResponse&) {
    account.me.guild.reset();
}

void ApplyChange(const AccountState& account, const GuildDisbandRequest&, const GuildResponse&) {
    account.me.guild.reset();
}

void ApplyChange(const AccountState& account, const GuildGiftFreeRequest&, const StoreDex& drawn) {
    account.guild.freeAt = account.now;
    ApplyDraw(account.me, drawn);
}

void ApplyChange(const AccountState& account, const GuildGiftPaidRequest&, const StoreDex& drawn) {
    account.guild.paidAt = account.now;
    ApplyDraw(account.me, drawn);
}

void ResetRewardProgress(GuildStats& member) { member.rewardProgress %= fullGuildProgress; }

void ApplyChange(const AccountState& account, const GuildRewardProgressClaimRequest&,
                 const BasicClass& moon) {
    ResetRewardProgress(account.guild);
    AddClamped(account.me.profile.moon, moon.Number().value_or(0));
}
