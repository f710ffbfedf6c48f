#pragma once
#include <functional>
#include <memory>
#include <vector>

#include "engine/core/App.h"

// Plays many battles in one process, each an App of its own, 60 frames a second. It has no thread
// and no clock: whoever runs it calls Play whenever that is due.
class BattleHost {
public:
    // The battle goes once it is over; `whenOver` is called before.
    void Add(std::unique_ptr<App> battle, std::function<void(const App&)> whenOver);

    // Plays the frame that is due of every battle. `now` counts real seconds; the answer is when to
    // call again.
    double Play(double now);

    std::size_t Count() const { return battles.size(); }

private:
    struct Battle {
        std::unique_ptr<App> app;
        std::function<void(const App&)> whenOver;
    };
    std::vector<Battle> battles;
    double playedAt = 0, due = 0;
};
