#pragma once
#include <condition_variable>
#include <mutex>
#include <thread>

#include "game/data/Tables.h"
#include "game/match/BattleOrder.h"

// Hosts the game server's battles in a thread beside it. Both functions may be called from any.
class BattleThread {
public:
    BattleThread(const Tables& tables, std::string address);
    ~BattleThread();

    void Open(BattleOrder order);
    std::vector<BattleReport> TakeReports();

private:
    void Run();

    const Tables& tables;
    const std::string address;
    std::mutex mutex;  // guards the next four
    std::condition_variable changed;
    std::vector<BattleOrder> orders;
    std::vector<BattleReport> reports;
    bool isStopping = false;
    std::thread thread;
};
