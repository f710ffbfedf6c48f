#pragma once
#include <map>

#include "game/account/requests/NoticeRequests.h"
#include "tests/server/World.h"

// What happens to a request between a phone and the game server. If something is lost, the phone
// immediately receives an error, as from a proxy.
enum class Fate {
    Arrives,
    ArrivesTwice,
    IsLost,         // the request does not reach the server
    LosesAnswer,    // the server executes the request, but its response is lost
    IsHeldUp,       // the phone receives an error, but the request reaches the server later
    HasLateAnswer,  // the response is held back until the test calls DeliverDelayed
};

inline auto Always(Fate fate) {
    return [fate](const HttpRequest&) { return fate; };
}

// An unreliable connection between phones and a game server: the test decides which requests,
// responses and notices are lost.
struct BadLine {
    explicit BadLine(World& world) : world(world) {
        port.now = [&world] { return world.server.clock.Now(); };
    }

    std::map<std::string_view, Fate> next;  // by path: applies once, to the next request
    std::function<Fate(const HttpRequest&)> usual = Always(Fate::Arrives);  // for all others

    std::vector<std::function<void()>> late;  // deliver delayed requests and responses
    void LetArrive() {
        for (const auto& arrive : std::exchange(late, {})) arrive();
    }

    // Ends all pending requests for notices with an error.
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
