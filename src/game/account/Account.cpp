#include "game/account/Account.h"

#include <algorithm>

#include "engine/core/Storage.h"
#include "engine/core/WorldTime.h"
#include "game/account/Answered.h"
#include "game/account/requests/AccountRequests.h"
#include "game/data/AppVersion.h"
#include "game/data/UserData.h"
#include "game/guild/GuildService.h"
#include "game/ranks/SeasonalRankService.h"

Account::Account(App& app)
    : app(app), data(app.Get<Data>()), api(app.Get<Api>()), tables(app.Get<Tables>()) {
    api.loggedOut.Listen(*this, [this] {  // what was shown of this player is not the next one's
        told.reset();
        std::erase_if(deeds, [](const Deed& deed) { return deed.state == Deed::State::Unheard; });
        for (Deed& deed : deeds) deed.shown = {};
    });
}

// --- deeds

Account::Turn Account::Begin(std::string_view path, std::string_view form, Booking shown) {
    // So numbers grow over restarts, too.
    lastNumber = std::max(lastNumber + 1, app.Get<WorldTime>().NowInMilliseconds());
    deeds.push_back({.request = std::string(path).append("?").append(form),
                     .number = lastNumber,
                     .shown = std::move(shown),
                     .player = data.me,
                     .latest = app.loop.clock.real + api.secondsAllowed});
    if (deeds.front().state == Deed::State::Unheard) RenewSoon();  // which settles that one
    if (deeds.back().shown) Show(told.value_or(data.account.Get()));
    return std::prev(deeds.end());
}

// What has not left when its player signs out must not reach the account of whoever comes next.
Task<bool> Account::ComesUp(Turn deed) {
    const auto isLost = [=, this] {
        return deed->state == Deed::State::Outdated || app.loop.clock.real >= deed->latest ||
               !data.IsSignedIn(deed->player);
    };
    const auto isDue = [=, this] { return deed == deeds.begin() || isLost(); };
    if (!isDue()) co_await Until(app.loop, isDue);
    if (isLost()) co_return false;
    deed->state = Deed::State::Sent;
    ++sent;
    co_return true;
}

void Account::End(Turn deed, Ending ending, std::int64_t now, const Booking& book) {
    const bool isOurs = data.IsSignedIn(deed->player);
    const bool isUnheard = ending == Ending::NoAnswer || ending == Ending::Malformed;
    if (isOurs && isUnheard && deed->state == Deed::State::Sent) {
        deed->state = Deed::State::Unheard;
        deed->shown = {};
    } else {
        deeds.erase(deed);
    }
    if (!isOurs) return;
    StructMe me = told.value_or(data.account.Get());
    if (ending == Ending::Answered) {
        auto& season = app.Get<SeasonalRankService>().status;
        auto& guild = app.Get<GuildService>().myGuild;
        SeasonalRankStatus status = season.Get();
        GuildDetail mine = guild.Get().value_or(GuildDetail{});
        book({me, status, mine.stats, tables, now});
        season.Set(status);
        if (guild.Get()) guild.Set(mine);
    } else {
        RenewSoon();
    }
    Show(std::move(me));
}

template <class T>
static Ending HeardIn(const Outcome<T>& outcome) {
    const bool isLater = outcome.code == tooOften || outcome.code >= serverFault;
    return isLater ? Ending::NoAnswer : outcome.ending;
}

// Nobody shall pay for what they do not see: when the first deed turns out to be done, what was
// asked for since is not, save that same deed, which then hears so.
Task<Ending> Account::Settle() {
    if (deeds.empty() || !HasToldAll()) co_return Ending::Answered;
    const EndDeedRequest ask{deeds.front().number};
    Task<Outcome<>> asking = api.Insist(ask);
    const Outcome<> end = co_await asking;
    const bool isGone = deeds.empty() || deeds.front().number != ask.number;  // with its player
    const bool isSettled = end || end.ending == Ending::Done;
    if (isGone || !isSettled) co_return HeardIn(end);
    const Deed settled = std::move(deeds.front());
    deeds.pop_front();
    if (end) co_return Ending::Answered;
    bool isAskedAgain = false;
    for (Deed& deed : deeds) {
        if (!isAskedAgain && deed.request == settled.request) {
            isAskedAgain = true;
            deed.number = settled.number;
        } else if (!deed.shown) {
            deed.state = Deed::State::Outdated;
        }
    }
    if (!isAskedAgain) ToastPlayer(app, "刚才断网了，不过操作已经成功啦！");
    co_return Ending::Answered;
}

void Account::Show(StructMe me) {
    const std::int64_t now = app.Get<WorldTime>().Now();
    me.dream.timeStamp = me.timestamp;
    const bool isAhead = std::ranges::any_of(deeds, [](const Deed& deed) { return !!deed.shown; });
    told = isAhead ? std::optional(me) : std::nullopt;
    SeasonalRankStatus season;  // what shows at once changes neither
    GuildStats guild;
    for (const Deed& deed : deeds)
        if (deed.shown) deed.shown({me, season, guild, tables, now});
    ShowAccount(tables, me, now, data);
}

// --- the whole account

Task<Outcome<>> Account::InfoMe() { return Entrust(app.loop, *this, LoadMe()); }

Task<Outcome<>> Account::LoadMe() {
    const InfoMeRequest ask{.appVersion = GetVersion()};
    Task<Outcome<StructMe>> asking = api.PostAsync(ask);
    const Outcome<StructMe> loaded = co_await asking;
    const StructMe& me = loaded.data;
    if (!loaded || me.profile.user == 0) {
        const bool isForgotten = loaded.code == notSignedIn;
        ToastPlayer(app, isForgotten ? "登录过期了，请重新登录。" : noNetwork);
        if (isForgotten) api.Logout();
        co_return {loaded ? Ending::Malformed : loaded.ending, loaded.code, loaded.message};
    }
    Show(me);
    app.Get<Storage>().SetString("openId", me.openId);
    const auto oldestAllowed = VersionToInt(me.versionForce);
    if (oldestAllowed && GetVersion() < *oldestAllowed) data.forceUpdate = true;
    const bool isWelcomed = me.profile.welcome >= data.welcomeSteps;
    data.nextScene = isWelcomed ? LoadType::MAIN : LoadType::WELCOME;
    co_return {loaded.ending, loaded.code, loaded.message};
}

Task<Ending> Account::Fetch() {
    const std::weak_ptr<StructUser> player = data.me;
    Task<Ending> settling = Settle();
    const Ending settled = co_await settling;
    if (settled != Ending::Answered || !data.IsSignedIn(player)) co_return settled;
    Task<Outcome<StructMe>> asking = Look(InfoMeRequest{.appVersion = GetVersion()});
    const Outcome<StructMe> answer = co_await asking;
    if (!answer || !data.IsSignedIn(player)) co_return HeardIn(answer);
    Show(answer.data);
    auto& guild = app.Get<GuildService>();
    if (guild.myGuild.Get() || answer.data.guild) {
        Task<bool> looking = guild.RefreshMyGuildAsync();
        if (!co_await looking) co_return Ending::NoAnswer;
    }
    Task<bool> season = app.Get<SeasonalRankService>().RefreshMySeasonalRank();
    co_return co_await season ? Ending::Answered : Ending::NoAnswer;
}

Task<> Account::Renew() {
    RenewSoon();
    co_await Until(app.loop, [this] { return !renewal.IsAwaited(); });
}
