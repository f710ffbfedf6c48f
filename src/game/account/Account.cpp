#include "game/account/Account.h"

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
        unheard.clear();
        for (Booking& shown : turns) shown = {};
    });
}

// --- deeds

// What is asked for again, as it seemed to fail, is the same deed. Of what shows at once only the
// latest is: an earlier one may have been taken back since.
Account::Deed Account::Name(std::string_view path, std::string_view form, bool isShown) {
    const std::string request = std::string(path).append("?").append(form);
    for (const Deed& deed : unheard)
        if (deed.request == request && (!isShown || deed.number == lastNumber)) return deed;
    // So numbers grow over restarts, too.
    lastNumber = std::max(lastNumber + 1, app.Get<WorldTime>().NowInMilliseconds());
    return {request, lastNumber};
}

// A deed whose answer was lost may have been done. Nobody shall pay again for what they do not see:
// what the player goes by must still be so once the game server has told.
Task<bool> Account::SeesTruth(std::int64_t deed) {
    if (!isInDoubt) co_return true;
    const StructMe seen = data.account.Get();
    const auto entry = awaited.insert(awaited.end(), deed);
    Task<> renewing = Renew();
    co_await renewing;
    awaited.erase(entry);
    co_return !isInDoubt && data.account.Get() == seen;
}

bool Account::WasDone(const Deed& deed, const Player& player) const {
    return data.IsSignedIn(player) && HasDone(data.account.Get(), deed.number);
}

Account::Turn Account::Begin(Booking shown) {
    ++begun;
    const Turn turn = turns.insert(turns.end(), std::move(shown));
    if (*turn) Show(told.value_or(data.account.Get()));
    return turn;
}

// What has not left when its player signs out must not reach the account of whoever comes next.
Task<bool> Account::ComesUp(Turn turn, Player player) {
    const double latest = app.loop.clock.real + api.secondsAllowed;
    const auto isUp = [=, this] {
        return turn == turns.begin() || app.loop.clock.real > latest || !data.IsSignedIn(player);
    };
    if (!isUp()) co_await Until(app.loop, isUp);
    co_return turn == turns.begin() && data.IsSignedIn(player);
}

void Account::End(Turn turn, const Deed& deed, const Player& player, Ending ending,
                  std::int64_t now, const Booking& book) {
    turns.erase(turn);
    if (!data.IsSignedIn(player)) return;
    StructMe me = told.value_or(data.account.Get());
    if (ending == Ending::Answered) {
        auto& season = app.Get<SeasonalRankService>().status;
        auto& guild = app.Get<GuildService>().myGuild;
        SeasonalRankStatus status = season.Get();
        GuildDetail mine = guild.Get().value_or(GuildDetail{});
        book({me, status, mine.stats, tables, now});
        season.Set(status);
        if (guild.Get()) guild.Set(mine);
        NoteDeed(me, deed.number);
        std::erase(unheard, deed);
    } else {
        if (ending != Ending::Refused) {
            isInDoubt = true;
            if (std::ranges::count(unheard, deed) == 0) unheard.push_back(deed);
            mayStillArrive = app.loop.clock.real + api.secondsAllowed;
        }
        RenewSoon();
    }
    Show(std::move(me));
}

void Account::Show(StructMe me) {
    const std::int64_t now = app.Get<WorldTime>().Now();
    const bool isAhead = std::ranges::any_of(turns, [](const Booking& shown) { return !!shown; });
    told = isAhead ? std::optional(me) : std::nullopt;
    SeasonalRankStatus season;  // what shows at once changes neither
    GuildStats guild;
    for (const Booking& shown : turns)
        if (shown) shown({me, season, guild, tables, now});
    ShowAccount(tables, me, now, data);
}

// --- the whole account

Task<Outcome<>> Account::InfoMe() { return Entrust(app.loop, *this, LoadMe()); }

Task<Outcome<>> Account::LoadMe() {
    constexpr int tokenRefused = 401;
    const InfoMeRequest ask{.appVersion = GetVersion()};
    Task<Outcome<StructMe>> asking = api.PostAsync(ask);
    const Outcome<StructMe> loaded = co_await asking;
    const StructMe& me = loaded.data;
    if (!loaded || me.profile.user == 0) {
        const bool isForgotten = loaded.code == tokenRefused;
        ToastPlayer(app, isForgotten ? "登录过期了，请重新登录。" : noNetwork);
        if (isForgotten) api.Logout();
        co_return {loaded ? Ending::Malformed : loaded.ending, loaded.code, loaded.message};
    }
    Take(me);
    app.Get<Storage>().SetString("openId", me.openId);
    const auto oldestAllowed = VersionToInt(me.versionForce);
    if (oldestAllowed && GetVersion() < *oldestAllowed) data.forceUpdate = true;
    const bool isWelcomed = me.profile.welcome >= data.welcomeSteps;
    data.nextScene = isWelcomed ? LoadType::MAIN : LoadType::WELCOME;
    co_return {loaded.ending, loaded.code, loaded.message};
}

void Account::Take(StructMe me) {
    isInDoubt = false;
    const auto wasDone = [&](const Deed& deed) { return HasDone(me, deed.number); };
    const auto wasCalledFailure = [&](const Deed& deed) {
        return wasDone(deed) && std::ranges::count(awaited, deed.number) == 0;
    };
    if (std::ranges::any_of(unheard, wasCalledFailure))
        ToastPlayer(app, "网络刚才断了，不过刚才的操作已经成功啦！");
    std::erase_if(unheard, wasDone);
    me.dream.timeStamp = me.timestamp;
    Show(std::move(me));
}

void Account::RenewSoon() {
    isStale = true;
    if (!data.me || data.IsSignedIn(renewing)) return;
    renewing = data.me;
    app.loop.Run(*this, KeepRenewing());
}

Task<> Account::Renew() {
    const int next = asked + 1;
    RenewSoon();
    co_await Until(app.loop, [=, this] { return heard >= next || !data.IsSignedIn(renewing); });
}

// What is wanted in one frame, or while the player does something, is asked for once.
Task<Ending> Account::AskAnew() {
    co_await Until(app.loop, [this] { return turns.empty(); });
    const Player player = data.me;
    const int turn = ++asked;
    isStale = false;
    Task<Outcome<StructMe>> asking = Look(InfoMeRequest{.appVersion = GetVersion()});
    const Outcome<StructMe> answer = co_await asking;
    if (!answer || !isStale) heard = turn;  // an older state is no answer to whoever waits for one
    const bool isRefused = answer.ending == Ending::Refused && answer.code < serverFault;
    if (isRefused || !data.IsSignedIn(player)) co_return Ending::Refused;
    if (!answer) co_return Ending::NoAnswer;
    if (isStale) co_return Ending::Answered;
    Take(answer.data);
    auto& guild = app.Get<GuildService>();
    if (guild.myGuild.Get() || answer.data.guild) app.loop.Run(guild, guild.RefreshMyGuildAsync());
    Task<bool> season = app.Get<SeasonalRankService>().RefreshMySeasonalRank();
    co_return co_await season ? Ending::Answered : Ending::NoAnswer;
}

Task<> Account::KeepRenewing() {
    constexpr double firstPause = 1, longestPause = 15;
    const Player player = data.me;
    double pause = firstPause;
    while (isStale && data.IsSignedIn(player)) {
        Task<Ending> asking = AskAnew();
        const Ending ending = co_await asking;
        if (ending == Ending::Refused) break;
        const bool isHeard = ending == Ending::Answered;
        const double next = isHeard ? mayStillArrive : app.loop.clock.real + pause;
        if (!isHeard) pause = std::min(2 * pause, longestPause);
        if (app.loop.clock.real >= next) continue;
        const auto isDue = [=, this] {
            return app.loop.clock.real >= next || isStale || !data.IsSignedIn(player);
        };
        co_await Until(app.loop, isDue);
        isStale = true;
    }
    if (data.IsSignedIn(player)) renewing.reset();
}
