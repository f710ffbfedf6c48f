#include "game/guild/GuildService.h"

#include "engine/core/Storage.h"
#include "game/account/Account.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/GuildMemberRequests.h"
#include "game/account/requests/GuildWarRequests.h"
#include "game/data/DailyGifts.h"
#include "game/data/Data.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/GSubjects.h"
#include "game/data/GuildRules.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"

GuildService::GuildService(App& app) : app(app), data(app.Get<Data>()) {
    app.Get<Api>().loggedOut.Listen(*this, [this] { Reset(); });
    app.Get<Account>().AddDataToReload([this] { return RefreshMyGuildAsync(); });
    if (auto* subjects = app.Find<GSubjects>())
        subjects->relation.changed.Listen(*this, [this](int user, RelationshipType relationship) {
            this->app.Get<Account>().UpdateAccountFromServer([=](MyAccount& me) {
                if (!me.myGuild) return;
                for (GuildMember& member : me.myGuild->members)
                    if (member.user == user) member.relationship = relationship;
            });
        });
}

void GuildService::Reset() {
    lastCompletedGuildRequestNumber = ++lastGuildRequestNumber;
    newApplyCount.Set(0);
    unreadAttackCount.Set(0);
    ClearGuildDraft();
}

void GuildService::ClearGuildDraft() {
    guildDraft.name = guildDraft.announce = "";
    guildDraft.avatar.Set("");
}

int GuildService::MyGuildId() const {
    if (!data.me) return 0;
    const std::optional<Guild>& guild = data.me->guild.Get();
    return guild ? guild->id : 0;
}

const std::optional<GuildDetail>& GuildService::GetMyGuild() const {
    return data.account.Get().myGuild;
}

Task<bool> GuildService::RefreshMyGuildAsync(bool slimMode) {
    return RunDetached(app.loop, *this, LoadMyGuild(slimMode));
}

Task<bool> GuildService::LoadMyGuild(bool slimMode) {
    const int guildId = MyGuildId(), requestNumber = ++lastGuildRequestNumber;
    if (guildId < 1) {
        lastCompletedGuildRequestNumber = requestNumber;
        ClearMyGuild();
        co_return hasLatestResponse = true;
    }
    Response<GuildDetail> response =
        co_await app.Get<Account>().Query(GuildDetailGetRequest{guildId, slimMode});
    if (requestNumber != lastGuildRequestNumber) {
        if (response.status == RequestStatus::NoResponse)
            co_return false;  // do not wait for the newest request: it probably fails, too
        co_await Until(
            app.loop, [this] { return lastCompletedGuildRequestNumber == lastGuildRequestNumber; });
        co_return hasLatestResponse;
    }
    lastCompletedGuildRequestNumber = requestNumber;
    hasLatestResponse = response || response.status == RequestStatus::Refused;
    if (MyGuildId() != guildId) co_return true;  // the player is no longer in this guild
    const bool hasLeft =
        response ? response.data.stats.guildId != guildId : response.message == "GuildNotFound";
    auto& account = app.Get<Account>();
    if (hasLeft) {
        ClearMyGuild();
        account.RequestReload();
    } else if (response && response.data.guild.id == guildId) {
        response.data.guild.applyStatus = GuildApplyStatus::None;
        account.UpdateAccountFromServer([&](MyAccount& me) {
            me.guild = response.data.guild;
            me.myGuild = response.data;
        });
    } else if (GetMyGuild() && GetMyGuild()->guild.id != guildId) {
        // The stored details belong to the player's previous guild: delete them.
        account.UpdateAccountFromServer([](MyAccount& me) { me.myGuild.reset(); });
    }
    co_return hasLatestResponse;
}

void GuildService::ClearMyGuild() {
    app.Get<Account>().UpdateAccountFromServer([](MyAccount& me) { me.myGuild = GuildDetail{}; });
    MarkAppliesRead(0);
    unreadAttackCount.Set(0);
}

void GuildService::ReloadUnreadCounts() { unreadReloader.Request(); }

Task<RequestStatus> GuildService::FetchUnreadCounts() {
    const auto& prefs = app.Get<GPlayerPrefs>();
    const int guildId = MyGuildId();
    if (guildId < 1) {
        MarkAppliesRead(0);
        unreadAttackCount.Set(0);
        co_return RequestStatus::Ok;
    }
    const std::weak_ptr<StructUser> player = data.me;
    auto& api = app.Get<Api>();
    auto appliesRequest =
        api.Call<GuildApplyUnreadCountRequest>(prefs.lastReadGuildApplicationId.Get());
    auto reportsRequest = api.Call<GuildPkUnreadRequest>();
    const Response<BasicClass> appliesResponse = co_await appliesRequest;
    const Response<GuildPkUnreadResponse> reportsResponse = co_await reportsRequest;
    if (!data.IsSignedIn(player) || MyGuildId() != guildId) co_return RequestStatus::Ok;
    if (appliesResponse) {
        prefs.unreadGuildApplicationCount.Set(int(appliesResponse.data.ToNumber().value_or(0)));
        newApplyCount.Set(prefs.unreadGuildApplicationCount.Get());
    }
    if (reportsResponse) unreadAttackCount.Set(reportsResponse.data.content);
    co_return IsFinalResponse(appliesResponse) ? reportsResponse.status : appliesResponse.status;
}

void GuildService::MarkAppliesRead(int newestId) {
    if (!data.me) return;  // the player has signed out meanwhile
    const auto& prefs = app.Get<GPlayerPrefs>();
    app.Get<Storage>().ApplyInBatch([&] {
        prefs.lastReadGuildApplicationId.Set(newestId);
        prefs.unreadGuildApplicationCount.Set(0);
    });
    newApplyCount.Set(0);
}

int GuildService::CountGuildNews(std::int64_t now) const {
    const std::optional<GuildDetail>& myGuild = GetMyGuild();
    const bool hasReward = myGuild && myGuild->stats.rewardProgress >= fullGuildProgress;
    return newApplyCount.Get() + unreadAttackCount.Get() + hasReward + CountClaimableGifts(now);
}

int GuildService::CountClaimableGifts(std::int64_t now) const {
    const std::optional<GuildDetail>& myGuild = GetMyGuild();
    if (!myGuild || myGuild->guild.id < 1) return 0;
    return IsFreeGiftAvailable(*myGuild, now) + IsPaidGiftAvailable(*myGuild, now);
}
