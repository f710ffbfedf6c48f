#pragma once
#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "engine/core/App.h"

// Plays many battles in one process, each an App of its own, 60 frames a second and on as many
// threads as there are cores. A battle stays on its thread. It is made beside it, and has its rooms
// built so, so that none holds up another.
class BattleHost {
public:
    explicit BattleHost(unsigned threads = std::thread::hardware_concurrency());
    ~BattleHost();  // with all that are still played

    // Both are called by the host's threads. `make` may give nothing; the battle goes once it is
    // over, and `whenOver` is called before.
    using Factory = std::function<std::unique_ptr<App>()>;
    using OnFinished = std::function<void(const App&)>;
    void Add(Factory make, OnFinished whenOver);

    std::size_t Count() const;  // those that are being made, too

    // By how many seconds frames have begun later than they were due, at the worst since the last
    // call.
    double TakeMaxFrameDelay();

private:
    class Core;
    std::vector<std::unique_ptr<Core>> cores;
};
