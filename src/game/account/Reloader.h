#pragma once
#include <functional>

#include "game/account/Api.h"

// Fetches what only the game server can know, as soon as that is wanted and until it has come.
class Reloader : public WeakRefTarget {
public:
    enum class State {
        Current,         // nothing has happened since it came
        Requested,       // or wanted again since it was asked for
        Loading,         // the answer is on its way
        WaitingToRetry,  // nobody has answered: it is asked for again after a while
    };
    // `fetch` says how one try has ended. After a refusal there is no other.
    Reloader(App& app, std::function<Task<RequestStatus>()> fetch)
        : app(app), data(app.Get<Data>()), fetch(std::move(fetch)) {}

    void Request();
    bool IsIdle() const { return state == State::Current || !data.IsSignedIn(player); }
    bool IsLoading() const { return !IsIdle() && state != State::WaitingToRetry; }

private:
    Task<> LoadWithRetries();

    App& app;
    const Data& data;
    const std::function<Task<RequestStatus>()> fetch;
    State state = State::Current;
    std::weak_ptr<StructUser> player;  // for whom
};
