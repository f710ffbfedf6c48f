#pragma once
#include <functional>

#include "engine/core/App.h"

class Data;
enum class RequestStatus;
struct StructUser;

// Loads data from the game server when it is requested. Retries after failures, but not after a
// refusal.
class Reloader : public WeakRefTarget {
public:
    enum class State {
        UpToDate,         // no reload is due
        ReloadRequested,  // the data must be loaded; earlier responses are outdated
        Loading,          // waiting for the response
        WaitingToRetry,   // the last attempt failed; the next one follows after a pause
    };
    // `fetchData` makes one attempt to load the data. It is called again until it returns Ok or
    // Refused.
    Reloader(App& app, std::function<Task<RequestStatus>()> fetchData);

    void Request();  // marks the data as outdated, so that it is loaded again
    bool IsIdle() const;
    bool IsLoading() const { return !IsIdle() && state != State::WaitingToRetry; }

private:
    Task<> LoadWithRetries();

    App& app;
    const Data& data;
    const std::function<Task<RequestStatus>()> fetchData;
    State state = State::UpToDate;
    std::weak_ptr<StructUser> player;  // the player for whom the data is loaded
};
