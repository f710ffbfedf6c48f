#pragma once
#include "game/account/Api.h"

// For what others count on: it is asked again while nobody answers, though not for whoever signs in
// next. The server takes each of these requests twice.
template <class Request>
Task<Outcome<typename Request::Data>> Insist(App& app, Api& api, Request request) {
    constexpr int tries = 4;
    constexpr double rest = 1;
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    for (int i = 1;; ++i) {
        Outcome<typename Request::Data> outcome = co_await api.PostAsync(request);
        const bool isHeard = outcome || outcome.ending == Ending::Refused;
        if (isHeard || i == tries) co_return outcome;
        co_await Seconds(app.loop, rest);
        if (!data.IsSignedIn(player)) co_return outcome;
    }
}
