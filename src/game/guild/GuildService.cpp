#include "game/guild/GuildService.h"

#include "game/account/Account.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/GuildRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/GSubjects.h"
#include "game/data/GuildRules.h"

GuildService::GuildService(App& app) : app(app), data(app.Get<Data>()) {
    app.Get<Api>().loggedOut.Listen(*this, [this] { Reset(); });
    app.Get<Account>().AddSyncedPart([this] { return RefreshMyGuildAsync(); });
    if (auto* subjects = app.Find<GSubjects>())
        subjects->relation.changed.Listen(*this, [this](int user, RelationshipType relationship) {
            this->app.Get<Account>().UpdateConfirmed([=](MyAccount& me) {
                if (!me.myGuild) return;
                for (GuildMember& member : me.myGuild->members)
                    if (member.user == user) member.relationship = relationship;
            });
        });
}

void GuildService::Reset() {
    lastCompletedRequest = ++lastRequest;
    newApplyCount.Set(0);
    pkUnreadCount.Set(0);
    ClearDraft();
}

void GuildService::ClearDraft() {
    draft.name = draft.announce = "";
    draft.avatar.Set("");
}

int GuildService::MyGuildId() const {
    if (!data.me) return 0;
    const std::optional<Guild>& guild = data.me->guild.Get();
    return guild ? guild->id : 0;
}

const std::optional<GuildDetail>& GuildService::MyGuild() const {
    return data.account.Get().myGuild;
}

Task<bool> GuildService::RefreshMyGuildAsync(bool slimMode) {
    return RunDetached(app.loop, *this, Refresh(slimMode));
}

Task<bool> GuildService::Refresh(bool slimMode) {
    const int id = MyGuildId(), turn = ++lastRequest;
    if (id < 1) {
        lastCompletedRequest = turn;
        ClearMyGuild();
        co_return hasResponse = true;
    }
    Response<GuildDetail> detail =
        co_await app.Get<Account>().Query(GuildDetailGetRequest{id, slimMode});
    if (turn != lastRequest) {
        if (detail.status == RequestStatus::NoResponse)
            co_return false;  // the newest request will not get a response either
        co_await Until(app.loop, [this] { return lastCompletedRequest == lastRequest; });
        co_return hasResponse;
    }
    lastCompletedRequest = turn;
    hasResponse = detail || detail.status == RequestStatus::Refused;
    if (MyGuildId() != id) co_return true;  // the player has changed guilds meanwhile
    const bool isOut = detail ? detail.data.stats.guildId != id : detail.message == "GuildNotFound";
    auto& account = app.Get<Account>();
    if (isOut) {
        ClearMyGuild();
        account.RequestReload();
    } else if (detail && detail.data.guild.id == id) {
        detail.data.guild.applyStatus = GuildApplyStatus::None;
        account.UpdateConfirmed([&](MyAccount& me) {
            me.guild = detail.data.guild;
            me.myGuild = detail.data;
        });
    } else if (MyGuild() && MyGuild()->guild.id != id) {
        // The stored details are about the previous guild.
        account.UpdateConfirmed([](MyAccount& me) { me.myGuild.reset(); });
    }
    co_return hasResponse;
}

void GuildService::ClearMyGuild() {
    // Switches the chat notifications of this guild on again, in case the player comes back to it.
    if (const auto& left = MyGuild(); left && left->guild.id > 0)
        app.Get<GPlayerPrefs>().SetGroupNotificationEnabled(std::to_string(left->guild.id), true);
    app.Get<Account>().UpdateConfirmed([](MyAccount& me) { me.myGuild = GuildDetail{}; });
    MarkAppliesRead(0);
    pkUnreadCount.Set(0);
}

// --- unread counts and gifts

void GuildService::RefreshUnread() { unreadReloader.Request(); }

Task<RequestStatus> GuildService::FetchUnreadCounts() {
    const auto& prefs = app.Get<GPlayerPrefs>();
    const int id = MyGuildId();
    if (id < 1) {
        MarkAppliesRead(0);
        pkUnreadCount.Set(0);
        co_return RequestStatus::Ok;
    }
    const std::weak_ptr<StructUser> player = data.me;
    auto& api = app.Get<Api>();
    auto askingApplies = api.Call<GuildApplyUnreadCountRequest>(prefs.lastGuildApplyReadId.Get());
    auto askingReports = api.Call<GuildPkUnreadRequest>();
    const Response<BasicClass> applies = co_await askingApplies;
    const Response<GuildPkUnreadResponse> reports = co_await askingReports;
    if (!data.IsSignedIn(player) || MyGuildId() != id) co_return RequestStatus::Ok;
    if (applies) {
        prefs.newGuildApplyCount.Set(int(applies.data.Number().value_or(0)));
        newApplyCount.Set(prefs.newGuildApplyCount.Get());
    }
    if (reports) pkUnreadCount.Set(reports.data.content);
    co_return IsFinalResponse(applies) ? reports.status : applies.status;
}

void GuildService::MarkAppliesRead(int newestId) {
    if (!data.me) return;  // the player has signed out meanwhile
    const auto& prefs = app.Get<GPlayerPrefs>();
    app.Get<Storage>().Batch([&] {
        prefs.lastGuildApplyReadId.Set(newestId);
        prefs.newGuildApplyCount.Set(0);
    });
    newApplyCount.Set(0);
}

int GuildService::CountPending(std::int64_t now) const {
    const std::optional<GuildDetail>& mine = MyGuild();
    const bool hasReward = mine && mine->stats.rewardProgress >= fullGuildProgress;
    return newApplyCount.Get() + pkUnreadCount.Get() + hasReward + CountGifts(now);
}

int GuildService::CountGifts(std::int64_t now) const {
    const std::optional<GuildDetail>& mine = MyGuild();
    if (!mine || mine->guild.id < 1) return 0;
    return IsFreeGiftAvailable(*mine, now) + IsPaidGiftAvailable(*mine, now);
}
