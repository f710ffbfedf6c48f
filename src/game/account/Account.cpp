#include "game/account/Account.h"

#include <algorithm>

#include "engine/core/Storage.h"
#include "engine/core/WallClock.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/AccountRequests.h"
#include "game/data/AppVersion.h"
#include "game/data/UserData.h"

Account::Account(App& app)
    : app(app), data(app.Get<Data>()), api(app.Get<Api>()), tables(app.Get<Tables>()) {
    // The next player must not see this player's data.
    api.loggedOut.Listen(*this, [this] {
        std::erase_if(
            deeds, [](const Mutation& deed) { return deed.state == Mutation::State::Unconfirmed; });
        for (Mutation& deed : deeds) deed.optimisticChange = {};
        UpdateConfirmed([](MyAccount& me) {
            me.season = {};
            me.myGuild.reset();
        });
    });
}

// --- mutations

Account::MutationIterator Account::QueueMutation(std::string_view path, std::string form,
                                                 AccountChange shown, bool isReport) {
    deeds.push_back({.path = path,
                     .form = std::move(form),
                     .number = api.NewRequestId(),
                     .optimisticChange = std::move(shown),
                     .player = data.me,
                     .requestedAt = app.loop.clock.realTime,
                     .isBackground = isReport});
    if (deeds.front().state == Mutation::State::Unconfirmed)
        RequestReload();  // this also finds out whether that mutation was executed
    if (deeds.back().optimisticChange) Publish();
    return std::prev(deeds.end());
}

double Account::DeadlineFor(double since) const {
    return std::max(since, lastResponseAt) + api.timeout;
}

Task<bool> Account::WaitUntilNoneInFlight(double since) {
    const auto isLost = [=, this] { return app.loop.clock.realTime >= DeadlineFor(since); };
    const auto isOver = [=, this] { return HasNoneInFlight() || isLost(); };
    if (!isOver()) co_await Until(app.loop, isOver);
    co_return !isLost();
}

// Waits until the mutation is the first in the queue. Returns false if it must not be sent any
// more. If the player has signed out, for example, sending it would change the account of the
// player who signs in next.
Task<bool> Account::WaitForTurn(MutationIterator deed) {
    const auto isLost = [=, this] {
        return deed->state == Mutation::State::Outdated ||
               app.loop.clock.realTime >= DeadlineFor(deed->requestedAt) ||
               !data.IsSignedIn(deed->player);
    };
    const auto isDue = [=, this] { return deed == deeds.begin() || isLost(); };
    if (!isDue()) co_await Until(app.loop, isDue);
    if (isLost()) co_return false;
    deed->state = Mutation::State::Sent;
    ++sent;
    co_return true;
}

// A repeated response (AlreadyDone) is applied like a first one, unless the loaded account may
// already contain the change. Optimistic changes are applied in any case, as they would otherwise
// disappear for a moment.
bool Account::Finish(MutationIterator deed, RequestStatus ending, std::int64_t now,
                     const AccountChange& book) {
    const bool isOurs = data.IsSignedIn(deed->player);
    const bool isNew =
        ending == RequestStatus::AlreadyDone && (deed->optimisticChange || !deed->isRepeated);
    const bool isBooked = isOurs && (ending == RequestStatus::Ok || isNew);
    if (ending != RequestStatus::NoResponse) lastResponseAt = app.loop.clock.realTime;
    std::function<void()> news;
    if (isOurs && ending == RequestStatus::NoResponse && deed->state == Mutation::State::Sent) {
        deed->state = Mutation::State::Unconfirmed;
    } else {
        if (deed->state != Mutation::State::Sent) news = std::move(deed->onSuperseded);
        deeds.erase(deed);
    }
    if (!isOurs) return false;
    if (news) news();
    if (isBooked) ApplyTo(confirmed, book, now);
    if (ending != RequestStatus::Ok) RequestReload();
    Publish();
    return isBooked;
}

// Finds out whether the mutation that has timed out was executed. If it was not, the game server
// cancels it.
//
// If it was executed, the player did not know that when they made their later requests, and could
// pay for something by mistake. Those requests are therefore not sent. The exception is a request
// that repeats the executed one: it gets the response of the executed one. It must be the next
// request with the same path, because a player who equips a title, then another one, and then the
// first one again wants all three changes. Requests whose changes are visible at once, such as
// equipping items, and those that the client sends by itself are always sent.
Task<RequestStatus> Account::ResolveUnconfirmed() {
    if (deeds.empty() || !HasNoneInFlight()) co_return RequestStatus::Ok;
    const CancelMutationRequest ask{deeds.front().number.deed};
    const Response<> end = co_await api.CallWithId(ask, {});
    const auto isGone = [&] {  // the player has signed out
        return deeds.empty() || deeds.front().number.deed != ask.number;
    };
    const bool isSettled = end || end.status == RequestStatus::AlreadyDone;
    if (isGone() || !isSettled) co_return end.status;
    lastResponseAt = app.loop.clock.realTime;
    LateResponse late;
    if (end.status == RequestStatus::AlreadyDone && deeds.front().fetchLateResponse) {
        late = co_await deeds.front().fetchLateResponse({ask.number});
        if (isGone() || late.status != RequestStatus::AlreadyDone) co_return late.status;
        lastResponseAt = app.loop.clock.realTime;
    }
    const Mutation settled = std::move(deeds.front());
    deeds.pop_front();
    if (end) co_return RequestStatus::Ok;
    const auto next = std::ranges::find(deeds, settled.path, &Mutation::path);
    const bool isAskedAgain = next != deeds.end() && next->form == settled.form;
    if (!late.data) late.data = [this] { ToastPlayer(app, "刚才断网了，不过操作已经成功啦！"); };
    if (isAskedAgain) {
        next->number = settled.number;
        next->isRepeated = true;
        if (!settled.isBackground) next->onSuperseded = late.data;
    }
    const auto isWish = [](const Mutation& deed) {
        return !deed.optimisticChange && !deed.isBackground;
    };
    for (Mutation& deed : deeds) {
        const bool isSame = isAskedAgain && &deed == &*next;
        if (!isSame && isWish(settled) && isWish(deed)) deed.state = Mutation::State::Outdated;
    }
    if (isAskedAgain || settled.isBackground) co_return RequestStatus::Ok;
    late.data();
    co_return RequestStatus::Ok;
}

bool Account::IsFullySynced() const {
    return IsSynced() && std::ranges::all_of(parts, &Reloader::IsIdle);
}

void Account::UpdateConfirmed(const std::function<void(MyAccount&)>& part) {
    part(confirmed);
    Publish();
}

void Account::ApplyTo(MyAccount& me, const AccountChange& book, std::int64_t now) const {
    GuildStats unknown;
    book({me, me.season, me.myGuild ? me.myGuild->stats : unknown, tables, now});
}

void Account::Publish() {
    if (!data.me) return;
    const int turn = ++shows;
    MyAccount me = confirmed;
    me.dream.timeStamp = me.timestamp;
    for (const Mutation& deed : deeds)
        if (deed.optimisticChange && deed.state != Mutation::State::Unconfirmed)
            ApplyTo(me, deed.optimisticChange, app.Get<WallClock>().Now());
    if (me.guild && me.myGuild && me.myGuild->guild.id == me.guild->id)
        me.myGuild->guild = *me.guild;
    UpdateSignedInUser(tables, me, data);
    if (turn != shows) return Publish();  // a listener has changed the account again
    data.account.Set(std::move(me));
}

// --- loading the account

Task<Response<>> Account::InfoMe() { return RunDetached(app.loop, *this, LoadMe()); }

void Account::SetAccount(const StructMe& me) {
    if (!data.me) {
        data.me = std::make_shared<StructUser>();
        confirmed = {};
    }
    UpdateConfirmed([&](StructMe& known) { known = me; });
}

Task<Response<>> Account::LoadMe() {
    const Response<StructMe> loaded = co_await api.Call(InfoMeRequest{.appVersion = GetVersion()});
    const StructMe& me = loaded.data;
    if (!loaded || me.profile.user == 0) {
        const bool isForgotten = loaded.code == unauthorizedCode;
        ToastPlayer(app, isForgotten ? "登录过期了，请重新登录。" : noNetwork);
        if (isForgotten) api.Logout();
        co_return {loaded ? RequestStatus::NoResponse : loaded.status, loaded.code, loaded.message};
    }
    SetAccount(me);
    app.Get<Storage>().SetString("openId", me.openId);
    const auto oldestAllowed = VersionToInt(me.versionForce);
    if (oldestAllowed && GetVersion() < *oldestAllowed) data.forceUpdate = true;
    const bool isWelcomed = me.profile.welcome >= data.welcomeSteps;
    data.nextScene = isWelcomed ? LoadType::MAIN : LoadType::WELCOME;
    co_return {loaded.status, loaded.code, loaded.message};
}

Task<RequestStatus> Account::Fetch() {
    const std::weak_ptr<StructUser> player = data.me;
    const RequestStatus settled = co_await ResolveUnconfirmed();
    if (settled != RequestStatus::Ok || !data.IsSignedIn(player)) co_return settled;
    const Response<StructMe> answer = co_await Query(InfoMeRequest{.appVersion = GetVersion()});
    if (!answer || !data.IsSignedIn(player)) co_return answer.status;
    // A mutation has timed out since. First find out whether it was executed: the player has just
    // read that it failed, and must be notified before they see its effects.
    if (!deeds.empty() && HasNoneInFlight()) co_return RequestStatus::NoResponse;
    UpdateConfirmed([&](StructMe& me) { me = answer.data; });
    for (Reloader& part : parts) part.Request();
    co_return RequestStatus::Ok;
}

static Task<RequestStatus> FetchPart(Task<bool> isTold) {
    co_return co_await isTold ? RequestStatus::Ok : RequestStatus::NoResponse;
}

void Account::AddSyncedPart(std::function<Task<bool>()> fetch) {
    parts.emplace_back(app, [fetch = std::move(fetch)] { return FetchPart(fetch()); });
}

Task<> Account::Reload() {
    RequestReload();
    return WaitForReload();
}

Task<> Account::WaitForReload() {
    co_await Until(app.loop, [this] { return !renewal.IsLoading(); });
}
