#pragma once
#include <map>

#include "game/account/requests/NoticeRequests.h"
#include "tests/server/World.h"

// What happens to a request between a phone and the game server. If something is lost, the phone
// immediately receives an error, as from a proxy.
enum class Delivery {
    Delivered,
    DeliveredTwice,
    RequestLost,
    ResponseLost,     // the server executes the request, but its response is lost
    RequestDelayed,   // the phone receives an error, but the request reaches the server later
    ResponseDelayed,  // the response is held back until the test calls DeliverDelayed
};

inline auto AlwaysDeliver(Delivery delivery) {
    return [delivery](const HttpRequest&) { return delivery; };
}

struct UnreliableConnection {
    explicit UnreliableConnection(World& world) : world(world) {
        proxy.now = [&world] { return world.server.clock.Now(); };
    }

    // What happens to the next request to each path.
    std::map<std::string_view, Delivery> nextDeliveries;
    // Decides what happens to requests to paths that are not in `nextDeliveries`.
    std::function<Delivery(const HttpRequest&)> defaultDelivery =
        AlwaysDeliver(Delivery::Delivered);

    std::vector<std::function<void()>> delayedDeliveries;
    void DeliverDelayed() {
        for (const auto& deliver : std::exchange(delayedDeliveries, {})) deliver();
    }

    void FailNoticeRequests() {
        for (const auto& respond : std::exchange(noticeRequests, {})) RespondWithError(respond);
    }

    using Respond = HttpServer::Respond;
    static void RespondWithError(const Respond& respond) { respond(502, "text/html", ""); }

    Delivery ChooseDelivery(const HttpRequest& request) {
        const auto chosen = nextDeliveries.find(request.path);
        return chosen == nextDeliveries.end() ? defaultDelivery(request)
                                              : nextDeliveries.extract(chosen).mapped();
    }

    void ForwardToServer(const HttpRequest& request, const Respond& respond) {
        if (request.path == AwaitNoticesRequest::path) noticeRequests.push_back(respond);
        world.server.HandleHttpRequest(request, respond);
    }

    void ForwardRequest(const HttpRequest& request, const Respond& respond) {
        const Respond ignoreResponse = [](int, std::string_view, std::string_view) {};
        const Delivery delivery = ChooseDelivery(request);
        if (delivery == Delivery::RequestLost) return RespondWithError(respond);
        if (delivery == Delivery::RequestDelayed) {
            delayedDeliveries.push_back([this, ignoreResponse, path = std::string(request.path),
                                         token = std::string(request.token),
                                         body = std::string(request.body)] {
                ForwardToServer({"POST", path, "", token, body}, ignoreResponse);
            });
            return RespondWithError(respond);
        }
        if (delivery == Delivery::DeliveredTwice) ForwardToServer(request, ignoreResponse);
        ForwardToServer(request, [=, this](int status, std::string_view type,
                                           std::string_view text) {
            if (delivery == Delivery::ResponseLost) return RespondWithError(respond);
            if (delivery != Delivery::ResponseDelayed) return respond(status, type, text);
            delayedDeliveries.push_back([=, type = std::string(type), text = std::string(text)] {
                respond(status, type, text);
            });
        });
    }

    World& world;
    std::vector<Respond> noticeRequests;
    HttpServer proxy{"127.0.0.1", 0, nullptr, [this](const auto& request, const auto& respond) {
                         ForwardRequest(request, respond);
                     }};
};
