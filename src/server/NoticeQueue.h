#pragma once
#include <deque>
#include <functional>
#include <map>
#include <vector>

#include "game/account/requests/NoticeRequests.h"
#include "server/HttpServer.h"

class GameServer;

// The kinds of alerts, see NoticeQueue::QueueAlert.
namespace AlertKind {
inline constexpr const char* newMessage = "newMessage";
inline constexpr const char* companionJoined = "companionJoined";  // a friend joined the team
}  // namespace AlertKind

// Sends notices to players by long polling: each client keeps a request open, which gets its
// response when there is a notice. A notice is repeated until the client confirms it with its next
// request, so that none is lost with a broken connection. Players who are offline receive no
// notices.
class NoticeQueue {
public:
    explicit NoticeQueue(GameServer& server) : server(server) {}

    // Queues a notice. SendQueuedNotices delivers it after the current request has succeeded.
    void QueueNotice(std::int32_t player, Notice notice) {
        unsentNotices.push_back({player, std::move(notice)});
    }
    // Queues the notice that the player's chats have changed. `change` is the number of the change.
    void QueueChatChangeNotice(std::int32_t player, std::int64_t change) {
        unsentNotices.push_back({player, {}, change});
    }
    // Alerts a player. `kind` is a constant from AlertKind, and only new messages need a
    // `conversationId`. Players who are online get a notice. If their client does not confirm it
    // soon, or is hidden by then, their phone shows a notification. Phones of players who are
    // offline show it at once.
    void QueueAlert(std::int32_t player, const char* kind, const std::string& conversationId = {}) {
        EnsureQueue(player);
        QueueNotice(player, {.key = NoticeKey::push, .data = conversationId, .extension = kind});
    }
    bool HasUnsentNotices() const { return !unsentNotices.empty(); }
    void SendQueuedNotices();
    void DiscardUnsentNotices() { unsentNotices.clear(); }

    // Called when a phone signs in to the chat. Signs out the phone that the player used before,
    // and returns the token that the new one must send with its requests for notices.
    std::string CreateChatToken(std::int32_t player);
    using SendReply = std::function<void(std::string_view text)>;
    void HandlePoll(
        std::int32_t player, const AwaitNoticesRequest& request, SendReply sendReply,
        std::function<bool()> isConnected = [] { return true; });
    void Update();  // ends requests that are open for too long, and removes players who are offline
    bool IsListening(std::int32_t player) const { return noticeListeners.contains(player); }
    std::size_t CountListeners() const { return noticeListeners.size(); }  // players online
    // Returns whether the player is online or may soon be: after a restart of the server, clients
    // need some seconds to reconnect.
    bool IsListeningOrReturning(std::int32_t player) const;
    // If the player is online or may soon be, keeps notices for them from now on and returns true.
    bool EnsureQueue(std::int32_t player);

private:
    struct NoticeListener {
        std::deque<Notice> unconfirmedNotices{};
        // Number of the latest change in the player's chats; -1 until it is loaded.
        std::int64_t latestChatChangeNumber = -1;
        SendReply sendReply{};  // sends the response to the open request; may be empty
        std::function<bool()> isConnected{};
        std::int64_t noticePollStartedAt = 0;

        void SendPollResponse();
        // also returns true if the client has not sent a request yet
        bool HasDisconnected() const { return !isConnected || (sendReply && !isConnected()); }
    };
    void AppendNotice(NoticeListener& listener, Notice notice);
    bool NotifyPhone(std::int32_t player, const Notice& notice);
    struct UnsentNotice {
        std::int32_t player;
        Notice notice;
        std::int64_t chatChange = 0;  // number of a chat change to send instead of `notice`, or 0
    };

    GameServer& server;
    std::map<std::int32_t, NoticeListener> noticeListeners;
    std::map<std::int32_t, std::string> chatTokens;  // the keys are player IDs
    std::vector<UnsentNotice> unsentNotices;
    std::int64_t lastNoticeNumber = 0;
    int uptimeSeconds = 0;
    std::int64_t lastUptimeUpdateAt = 0;
    // ID of the player with whom the next call of Update continues; 0 starts with the first one
    std::int32_t nextPlayerToCheckForTimeout = 0;
};

void AwaitNotices(GameServer& server, const HttpRequest& request,
                  const HttpServer::Respond& respond);
