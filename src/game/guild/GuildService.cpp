#include "game/guild/GuildService.h"

#include "game/account/Api.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/GSubjects.h"
#include "game/data/GuildRules.h"

GuildService::GuildService(App& app) : app(app), data(app.Get<Data>()) {
    app.Get<Api>().loggedOut.Listen(*this, [this] { Forget(); });
    if (auto* subjects = app.Find<GSubjects>())
        subjects->relation.told.Listen(*this, [this](int user, RelationshipType relationship) {
            EditMyGuild(MyGuildId(), [=](GuildDetail& mine) {
                for (GuildMember& member : mine.members)
                    if (member.user == user) member.relationship = relationship;
            });
        });
}

void GuildService::Forget() {
    ++asked;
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

Task<> GuildService::RefreshMyGuildAsync(bool slimMode) {
    const int id = MyGuildId(), turn = ++asked;
    if (id < 1) {
        myGuild.Set(GuildDetail{});
        co_return;
    }
    Task<Outcome<GuildDetail>> asking = app.Get<Api>().GuildDetailGetAsync(id, slimMode);
    const Outcome<GuildDetail> detail = co_await asking;
    if (turn != asked) co_return;
    const bool isOut = detail ? detail.data.stats.guildId != id : detail.message == "GuildNotFound";
    if (isOut) {
        myGuild.Set(GuildDetail{});
        data.me->guild.Set(Guild{});
    } else if (detail && detail.data.guild.id == id) {
        myGuild.Set(detail.data);
    }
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
    if (id < 1) {
        prefs.lastGuildApplyReadId.Set(0);
        prefs.newGuildApplyCount.Set(0);
        newApplyCount.Set(0);
        co_return;
    }
    Task<Outcome<int>> asking =
        app.Get<Api>().GuildApplyUnreadCountAsync(prefs.lastGuildApplyReadId.Get());
    const Outcome<int> count = co_await asking;
    if (!count || MyGuildId() != id) co_return;
    prefs.newGuildApplyCount.Set(count.data);
    newApplyCount.Set(count.data);
}

Task<> GuildService::CountReports() {
    Task<Outcome<int>> asking = app.Get<Api>().GuildPkUnreadAsync();
    const Outcome<int> count = co_await asking;
    if (count && data.me) pkUnreadCount.Set(count.data);
}

void GuildService::ReadApplies(int newestId) {
    const auto& prefs = app.Get<GPlayerPrefs>();
    prefs.lastGuildApplyReadId.Set(newestId);
    prefs.newGuildApplyCount.Set(0);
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
