#include "game/guild/GuildService.h"

#include "game/account/Account.h"
#include "game/account/requests/GuildRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/GSubjects.h"
#include "game/data/GuildRules.h"

GuildService::GuildService(App& app) : app(app), data(app.Get<Data>()) {
    app.Get<Api>().loggedOut.Listen(*this, [this] { Forget(); });
    data.account.Watch(*this, &StructMe::guild, [this](const std::optional<Guild>& own) {
        if (own) EditMyGuild(own->id, [&](GuildDetail& mine) { mine.guild = *own; });
    });
    if (auto* subjects = app.Find<GSubjects>())
        subjects->relation.told.Listen(*this, [this](int user, RelationshipType relationship) {
            EditMyGuild(MyGuildId(), [=](GuildDetail& mine) {
                for (GuildMember& member : mine.members)
                    if (member.user == user) member.relationship = relationship;
            });
        });
}

void GuildService::Forget() {
    answered = ++asked;
    myGuild.Set({});
    newApplyCount.Set(0);
    pkUnreadCount.Set(0);
    EndFounding();
}

void GuildService::EndFounding() {
    founding.name = founding.announce = "";
    founding.avatar.Set("");
}

int GuildService::MyGuildId() const {
    if (!data.me) return 0;
    const std::optional<Guild>& guild = data.me->guild.Get();
    return guild ? guild->id : 0;
}

Task<bool> GuildService::RefreshMyGuildAsync(bool slimMode) {
    return Entrust(app.loop, *this, Refresh(slimMode));
}

Task<bool> GuildService::Refresh(bool slimMode) {
    const int id = MyGuildId(), turn = ++asked;
    if (id < 1) {
        answered = turn;
        HaveNoGuild();
        co_return true;
    }
    auto asking = app.Get<Account>().Look(GuildDetailGetRequest{id, slimMode});
    Outcome<GuildDetail> detail = co_await asking;
    if (turn != asked) {
        co_await Until(app.loop, [this] { return answered == asked; });
        co_return false;
    }
    answered = turn;
    if (MyGuildId() != id) co_return true;  // the player has left meanwhile
    const bool isOut = detail ? detail.data.stats.guildId != id : detail.message == "GuildNotFound";
    if (isOut) {
        HaveNoGuild();
    } else if (detail && detail.data.guild.id == id) {
        detail.data.guild.applyStatus = GuildApplyStatus::None;
        myGuild.Set(detail.data);
    } else if (myGuild.Get() && myGuild.Get()->guild.id != id) {
        myGuild.Set({});  // of this one nothing is known
    }
    const bool isNews = isOut || (detail && detail.data.guild != data.account.Get().guild);
    if (isNews) app.Get<Account>().RenewSoon();
    co_return detail || detail.ending == Ending::Refused;
}

void GuildService::HaveNoGuild() {
    // Who comes back to it hears its talk again, as newcomers do.
    if (const auto& left = myGuild.Get(); left && left->guild.id > 0)
        app.Get<GPlayerPrefs>().SetGroupNotificationEnabled(std::to_string(left->guild.id), true);
    myGuild.Set(GuildDetail{});
    ReadApplies(0);
    pkUnreadCount.Set(0);
}

void GuildService::EditMyGuild(int guildId, const std::function<void(GuildDetail&)>& edit) {
    myGuild.Change([&](std::optional<GuildDetail>& mine) {
        if (mine && mine->guild.id == guildId) edit(*mine);
    });
}

// --- what waits there

void GuildService::RefreshUnread() {
    app.loop.Run(*this, CountApplies());
    app.loop.Run(*this, CountReports());
}

Task<> GuildService::CountApplies() {
    const auto& prefs = app.Get<GPlayerPrefs>();
    const int id = MyGuildId();
    if (id < 1) co_return ReadApplies(0);
    auto asking =
        app.Get<Api>().Ask<GuildApplyUnreadCountRequest>(prefs.lastGuildApplyReadId.Get());
    const Outcome<BasicClass> count = co_await asking;
    if (!count || MyGuildId() != id) co_return;
    prefs.newGuildApplyCount.Set(int(count.data.Number().value_or(0)));
    newApplyCount.Set(prefs.newGuildApplyCount.Get());
}

Task<> GuildService::CountReports() {
    const int id = MyGuildId();
    if (id < 1) co_return pkUnreadCount.Set(0);
    auto asking = app.Get<Api>().Ask<GuildPkUnreadRequest>();
    const Outcome<GuildPkUnreadResponse> count = co_await asking;
    if (count && MyGuildId() == id) pkUnreadCount.Set(count.data.content);
}

void GuildService::ReadApplies(int newestId) {
    if (!data.me) return;  // signed out meanwhile
    const auto& prefs = app.Get<GPlayerPrefs>();
    app.Get<Storage>().Together([&] {
        prefs.lastGuildApplyReadId.Set(newestId);
        prefs.newGuildApplyCount.Set(0);
    });
    newApplyCount.Set(0);
}

int GuildService::CountWaiting(std::int64_t now) const {
    const std::optional<GuildDetail>& mine = myGuild.Get();
    const bool hasReward = mine && mine->stats.rewardProgress >= fullGuildProgress;
    return newApplyCount.Get() + pkUnreadCount.Get() + hasReward + CountGifts(now);
}

int GuildService::CountGifts(std::int64_t now) const {
    const std::optional<GuildDetail>& mine = myGuild.Get();
    if (!mine || mine->guild.id < 1) return 0;
    return IsFreeGiftAvailable(*mine, now) + IsPaidGiftAvailable(*mine, now);
}
