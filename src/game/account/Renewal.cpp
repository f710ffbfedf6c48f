#include "game/account/Renewal.h"

void Renewal::Want() {
    const bool isUnderWay = !IsOver();
    state = State::Wanted;
    if (isUnderWay || !data.me) return;
    player = data.me;
    app.loop.Run(*this, Insist());
}

Task<> Renewal::Insist() {
    constexpr double firstPause = 1, longestPause = 15;
    const std::weak_ptr<StructUser> whose = player;
    double pause = firstPause;
    while (state != State::Fresh) {
        state = State::Asked;
        const Ending ending = co_await fetch();
        if (!data.IsSignedIn(whose)) co_return;
        if (ending == Ending::Refused || (ending == Ending::Answered && state == State::Asked))
            state = State::Fresh;
        if (state != State::Asked) continue;  // it is over, or wanted again

        state = State::Resting;
        const double next = app.loop.clock.real + pause;
        pause = std::min(2 * pause, longestPause);
        const auto isDue = [&] {
            return app.loop.clock.real >= next || state != State::Resting ||
                   !data.IsSignedIn(whose);
        };
        co_await Until(app.loop, isDue);
        if (!data.IsSignedIn(whose)) co_return;
    }
}
