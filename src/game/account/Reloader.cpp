#include "game/account/Reloader.h"

#include "game/account/Api.h"
#include "game/data/Data.h"

Reloader::Reloader(App& app, std::function<Task<RequestStatus>()> fetchData)
    : app(app), data(app.Get<Data>()), fetchData(std::move(fetchData)) {}

bool Reloader::IsIdle() const { return state == State::UpToDate || !data.IsSignedIn(player); }

void Reloader::Request() {
    const bool isUnderWay = !IsIdle();
    state = State::ReloadRequested;
    if (isUnderWay || !data.me) return;
    player = data.me;
    app.loop.Run(*this, LoadWithRetries());
}

Task<> Reloader::LoadWithRetries() {
    constexpr double minRetryDelay = 1, maxRetryDelay = 15;
    const std::weak_ptr<StructUser> requestedFor = player;
    double retryDelay = minRetryDelay;
    while (true) {
        state = State::Loading;
        const RequestStatus status = co_await fetchData();
        if (!data.IsSignedIn(requestedFor)) co_return;
        // The data was requested again during the attempt, so the response may be outdated.
        if (state == State::ReloadRequested) continue;
        if (status == RequestStatus::Ok || status == RequestStatus::Refused) {
            state = State::UpToDate;
            co_return;
        }

        state = State::WaitingToRetry;
        const double retryAt = app.loop.clock.realTime + retryDelay;
        retryDelay = std::min(2 * retryDelay, maxRetryDelay);
        const auto isWaitOver = [&] {
            return app.loop.clock.realTime >= retryAt || state != State::WaitingToRetry ||
                   !data.IsSignedIn(requestedFor);
        };
        co_await Until(app.loop, isWaitOver);
        if (!data.IsSignedIn(requestedFor)) co_return;
    }
}
