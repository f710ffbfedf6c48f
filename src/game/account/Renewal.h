#pragma once
#include <functional>

#include "game/account/Api.h"

// Fetches what only the game server can know, as soon as that is wanted and until it has come.
class Renewal : public Tracked {
public:
    enum class State {
        Fresh,    // nothing has happened since it came
        Wanted,   // or wanted again since it was asked for
        Asked,    // the answer is on its way
        Resting,  // nobody has answered: it is asked for again after a while
    };
    // `fetch` says how one try has ended. After a refusal there is no other.
    Renewal(App& app, std::function<Task<Ending>()> fetch)
        : app(app), data(app.Get<Data>()), fetch(std::move(fetch)) {}

    void Want();
    bool IsOver() const { return state == State::Fresh || !data.IsSignedIn(player); }
    bool IsAwaited() const { return !IsOver() && state != State::Resting; }

private:
    Task<> Insist();

    App& app;
    const Data& data;
    const std::function<Task<Ending>()> fetch;
    State state = State::Fresh;
    std::weak_ptr<StructUser> player;  // for whom
};
