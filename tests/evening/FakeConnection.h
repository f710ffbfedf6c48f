#pragma once
#include <map>

#include "engine/web/Web.h"
#include "server/GameServer.h"
#include "tests/account/UnreliableConnection.h"
#include "tests/evening/FakeSystem.h"

// Connects phones to the game server, instead of HTTP. Messages in both directions can be
// delayed, reordered and lost.
struct FakeConnection : WeakRefTarget {
    explicit FakeConnection(GameServer& server) : server(server) {}

    void RandomizeNetworkQuality();
    void MakeReliable() { maxMessageDelay = lossPercent = offlineUntil = 0; }
    bool IsOffline() const { return FakeSystem::now < offlineUntil; }
    void Frame();

    // Receives the response. It expires if the client no longer waits for it.
    using PendingResponse = std::weak_ptr<std::optional<WebResponse>>;
    void SendToServer(const WebRequest& request, const PendingResponse& pending);

    GameServer& server;
    // Longest delay in each direction, in seconds; the shortest is half as long.
    double maxMessageDelay = 0;
    int lossPercent = 0;  // percentage of requests, and of responses, that are lost
    // If this is false, the client gets a 502 response for a lost message.
    bool isMessageLossUnnoticed = false;
    double offlineUntil = 0;   // Unix seconds; until then, all messages are lost
    double lastOfflineAt = 0;  // when a message was last due while the phone was offline
    // When each request without a response was first sent. The keys contain the path and the form,
    // which are the same for all attempts.
    std::map<std::string, double> unansweredSince;
    std::function<Delivery(const std::string& path)> chooseMessageDelivery = [](auto&) {
        return Delivery::Delivered;
    };
    std::function<void(const std::string& message)> log = [](auto&) {};

private:
    void DeliverAfterDelay(const PendingResponse& pending, std::function<void()> onArrival);
    void ReportLoss(const PendingResponse& pending) const;
    // Messages on their way, by time of arrival.
    std::multimap<double, std::function<void()>> messagesInTransit;
};
