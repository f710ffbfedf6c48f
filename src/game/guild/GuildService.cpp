#include "game/guild/GuildService.h"

#include "game/account/Account.h"
#include "game/account/Answered.h"
#include "game/account/requests/GuildRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/GSubjects.h"
#include "game/data/GuildRules.h"

GuildService::GuildService(App& app) : app(app), data(app.Get<Data>()) {
    app.Get<Api>().loggedOut.Listen(*this, [this] { Forget(); });
    app.Get<Account>().AddPart([this] { return RefreshMyGuildAsync(); });
    if (auto* subjects = app.Find<GSubjects>())
        subjects->relation.told.Listen(*this, [this](int user, RelationshipType relationship) {
            this->app.Get<Account>().Learn([=](MyAccount& me) {
                if (!me.myGuild) return;
                for (GuildMember& member : me.myGuild->members)
                    if (member.user == user) member.relationship = relationship;
            });
        });
}

void GuildService::Forget() {
    answered = ++asked;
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

const std::optional<GuildDetail>& GuildService::Mine() const { return data.account.Get().myGuild; }

Task<bool> GuildService::RefreshMyGuildAsync(bool slimMode) {
    return Entrust(app.loop, *this, Refresh(slimMode));
}

Task<bool> GuildService::Refresh(bool slimMode) {
    const int id = MyGuildId(), turn = ++asked;
    if (id < 1) {
        answered = turn;
        HaveNoGuild();
        co_return isTold = true;
    }
    Outcome<GuildDetail> detail =
        co_await app.Get<Account>().Look(GuildDetailGetRequest{id, slimMode});
    if (turn != asked) {
        if (detail.ending == Ending::NoAnswer) co_return false;  // nor would the newest be heard
        co_await Until(app.loop, [this] { return answered == asked; });
        co_return isTold;
    }
    answered = turn;
    isTold = detail || detail.ending == Ending::Refused;
    if (MyGuildId() != id) co_return true;  // the player has left meanwhile
    const bool isOut = detail ? detail.data.stats.guildId != id : detail.message == "GuildNotFound";
    auto& account = app.Get<Account>();
    if (isOut) {
        HaveNoGuild();
        account.RenewSoon();
    } else if (detail && detail.data.guild.id == id) {
        detail.data.guild.applyStatus = GuildApplyStatus::None;
        account.Learn([&](MyAccount& me) {
            me.guild = detail.data.guild;
            me.myGuild = detail.data;
        });
    } else if (Mine() && Mine()->guild.id != id) {
        account.Learn([](MyAccount& me) { me.myGuild.reset(); });  // of this one nothing is known
    }
    co_return isTold;
}

void GuildService::HaveNoGuild() {
    // Who comes back to it hears its talk again, as newcomers do.
    if (const auto& left = Mine(); left && left->guild.id > 0)
        app.Get<GPlayerPrefs>().SetGroupNotificationEnabled(std::to_string(left->guild.id), true);
    app.Get<Account>().Learn([](MyAccount& me) { me.myGuild = GuildDetail{}; });
    ReadApplies(0);
    pkUnreadCount.Set(0);
}

// --- what waits there

void GuildService::RefreshUnread() { unread.Want(); }

Task<Ending> GuildService::CountUnread() {
    const auto& prefs = app.Get<GPlayerPrefs>();
    const int id = MyGuildId();
    if (id < 1) {
        ReadApplies(0);
        pkUnreadCount.Set(0);
        co_return Ending::Answered;
    }
    const std::weak_ptr<StructUser> player = data.me;
    auto& api = app.Get<Api>();
    auto askingApplies = api.Ask<GuildApplyUnreadCountRequest>(prefs.lastGuildApplyReadId.Get());
    auto askingReports = api.Ask<GuildPkUnreadRequest>();
    const Outcome<BasicClass> applies = co_await askingApplies;
    const Outcome<GuildPkUnreadResponse> reports = co_await askingReports;
    if (!data.IsSignedIn(player) || MyGuildId() != id) co_return Ending::Answered;
    if (applies) {
        prefs.newGuildApplyCount.Set(int(applies.data.Number().value_or(0)));
        newApplyCount.Set(prefs.newGuildApplyCount.Get());
    }
    if (reports) pkUnreadCount.Set(reports.data.content);
    co_return IsAnswered(applies) ? reports.ending : applies.ending;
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
    const std::optional<GuildDetail>& mine = Mine();
    const bool hasReward = mine && mine->stats.rewardProgress >= fullGuildProgress;
    return newApplyCount.Get() + pkUnreadCount.Get() + hasReward + CountGifts(now);
}

int GuildService::CountGifts(std::int64_t now) const {
    const std::optional<GuildDetail>& mine = Mine();
    if (!mine || mine->guild.id < 1) return 0;
    return IsFreeGiftAvailable(*mine, now) + IsPaidGiftAvailable(*mine, now);
}
