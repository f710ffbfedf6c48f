#include "game/guild/Changes.h"

#include "engine/core/Letters.h"
#include "game/data/Gain.h"
#include "game/data/GuildRules.h"
#include "game/store/Changes.h"

void Book(const Ledger& account, const GuildCreateRequest&, const GuildResponse& founded) {
    account.me.profile.moon -= guildPriceMoon;
    account.me.guild = founded.guild;
}

void Book(const Ledger& account, const GuildUpdateRequest& ask, const GuildResponse&) {
    for (const auto& [flag, asked, held] : guildTexts) {
        const std::string& text = ask.*asked;
        if (account.me.guild && ask.flag & flag)
            (*account.me.guild).*held = held == &Guild::name ? VisibleName(text) : text;
    }
}

void Book(const Ledger& account, const GuildExitRequest&, const GuildResponse&) {
    account.me.guild.reset();
}

void Book(const Ledger& account, const GuildDisbandRequest&, const GuildResponse&) {
    account.me.guild.reset();
}

void Book(const Ledger& account, const GuildGiftFreeRequest&, const StoreDex& drawn) {
    account.guild.freeAt = account.now;
    TakeDraw(account.me, drawn);
}

void Book(const Ledger& account, const GuildGiftPaidRequest&, const StoreDex& drawn) {
    account.guild.paidAt = account.now;
    TakeDraw(account.me, drawn);
}

void TakeReward(GuildStats& member) { member.rewardProgress %= fullGuildProgress; }

void Book(const Ledger& account, const GuildRewardProgressClaimRequest&, const BasicClass& moon) {
    TakeReward(account.guild);
    Gain(account.me.profile.moon, moon.Number().value_or(0));
}
