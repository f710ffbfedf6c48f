#pragma once
#include <map>

#include "game/account/requests/NoticeRequests.h"
#include "tests/server/World.h"

// What becomes of a request between a phone and the game server. Of each loss the phone hears at
// once, as from a proxy.
enum class Fate {
    Arrives,
    ArrivesTwice,
    IsLost,         // on its way to the server
    LosesAnswer,    // though the server has done what it asks
    IsHeldUp,       // the phone takes it for lost, but it arrives later
    HasLateAnswer,  // if the test lets it arrive at all
};

inline auto Always(Fate fate) {
    return [fate](const HttpRequest&) { return fate; };
}

// A line between phones and a game server on which a test loses what it likes, notices, too.
struct BadLine {
    explicit BadLine(World& world) : world(world) {
        port.now = [&world] { return world.server.clock.Now(); };
    }

    std::map<std::string_view, Fate> next;  // once, of the next request to that path
    std::function<Fate(const HttpRequest&)> usual = Always(Fate::Arrives);  // of all others

    std::vector<std::function<void()>> late;  // what has not arrived yet
    void LetArrive() {
        for (const auto& arrive : std::exchange(late, {})) arrive();
    }

    // Whoever waits for notices hears that they are cut off.
    void Break() {
        for (const auto& respond : std::exchange(waiting, {})) Lose(respond);
    }

    using Respond = HttpServer::Respond;
    static void Lose(const Respond& respond) { respond(502, "text/html", ""); }

    Fate FateOf(const HttpRequest& request) {
        const auto chosen = next.find(request.path);
        return chosen == next.end() ? usual(request) : next.extract(chosen).mapped();
    }

    void Serve(const HttpRequest& request, const Respond& respond) {
        if (request.path == AwaitNoticesRequest::path) waiting.push_back(respond);
        world.server.Serve(request, respond);
    }

    void Carry(const HttpRequest& request, const Respond& respond) {
        const Respond nobody = [](int, std::string_view, std::string_view) {};
        const Fate fate = FateOf(request);
        if (fate == Fate::IsLost) return Lose(respond);
        if (fate == Fate::IsHeldUp) {
            late.push_back([this, nobody, path = std::string(request.path),
                            token = std::string(request.token), body = std::string(request.body)] {
                Serve({"POST", path, "", token, body}, nobody);
            });
            return Lose(respond);
        }
        if (fate == Fate::ArrivesTwice) Serve(request, nobody);
        Serve(request, [=, this](int status, std::string_view type, std::string_view text) {
            if (fate == Fate::LosesAnswer) return Lose(respond);
            if (fate != Fate::HasLateAnswer) return respond(status, type, text);
            late.push_back([=, type = std::string(type), text = std::string(text)] {
                respond(status, type, text);
            });
        });
    }

    World& world;
    std::vector<Respond> waiting;
    HttpServer port{"127.0.0.1", 0,
                    [this](const auto& request, const auto& respond) { Carry(request, respond); }};
};
