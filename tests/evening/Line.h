#pragma once
#include <map>

#include "engine/web/Web.h"
#include "server/GameServer.h"
#include "tests/account/BadLine.h"
#include "tests/evening/Outside.h"

// One phone's way to the game server, in place of the web. What is said there takes its time,
// overtakes other things, and gets lost: in silence, or with a word from a proxy.
struct Line : WeakRefTarget {
    explicit Line(GameServer& server) : server(server) {}

    void Change();  // by chance
    void Mend() { slowest = lost = cutUntil = 0; }
    bool IsCut() const { return Outside::now < cutUntil; }
    void Frame();

    // Holds the answer once there is one, and is gone with whoever has asked.
    using Asker = std::weak_ptr<std::optional<WebResponse>>;
    void Carry(const WebRequest& request, const Asker& asker);

    GameServer& server;
    double slowest = 0;  // seconds, there as well as back; the quickest take half of it
    int lost = 0;        // of a hundred requests, and of as many answers
    bool isSilent = false;
    double cutUntil = 0, lastCutAt = 0;  // the latter when something was lost by it
    // What else becomes of a request that has come through.
    std::function<Fate(const std::string& path)> fateOf = [](auto&) { return Fate::Arrives; };
    std::function<void(const std::string& words)> tell = [](auto&) {};

private:
    void Send(const Asker& asker, std::function<void()> arrive);
    void Lose(const Asker& asker) const;
    std::multimap<double, std::function<void()>> onTheirWay;  // by when they are there
};
