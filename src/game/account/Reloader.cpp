#include "game/account/Reloader.h"

void Reloader::Request() {
    const bool isUnderWay = !IsIdle();
    state = State::Requested;
    if (isUnderWay || !data.me) return;
    player = data.me;
    app.loop.Run(*this, LoadWithRetries());
}

Task<> Reloader::LoadWithRetries() {
    constexpr double firstPause = 1, longestPause = 15;
    const std::weak_ptr<StructUser> whose = player;
    double pause = firstPause;
    while (state != State::Current) {
        state = State::Loading;
        const RequestStatus ending = co_await fetch();
        if (!data.IsSignedIn(whose)) co_return;
        if (ending == RequestStatus::Refused ||
            (ending == RequestStatus::Ok && state == State::Loading))
            state = State::Current;
        if (state != State::Loading) continue;  // loaded, refused, or requested again

        state = State::WaitingToRetry;
        const double next = app.loop.clock.realTime + pause;
        pause = std::min(2 * pause, longestPause);
        const auto isDue = [&] {
            return app.loop.clock.realTime >= next || state != State::WaitingToRetry ||
                   !data.IsSignedIn(whose);
        };
        co_await Until(app.loop, isDue);
        if (!data.IsSignedIn(whose)) co_return;
    }
}
