#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "engine/records/Record.h"
#include "server/PushDelivery.h"
#include "server/PushEncryption.h"

class GameServer;

struct PushNotification {
    std::string text;  // names who has written or joined the player's team
    // The chat that opens when the player taps the notification: the ID of a friend, or `guild`.
    // `team` only shows the game. A notification replaces an older one with the same target.
    std::string target;
    RECORD(PushNotification, text, target)
};

// Notifies players while their game is closed. Each browser that may show notifications has an
// address at the push service of its maker (Web Push, RFC 8030). It is stored here as a phone of
// the player, even if it is on a computer.
class PushSender {
public:
    static constexpr int week = 7 * 24 * 3600;

    explicit PushSender(GameServer& server);

    // Stores the phone from which the player has reported this ID. Another player who has used the
    // same phone before is no longer notified on it. Ignores IDs of desktop clients.
    void AddPhone(std::int32_t player, std::string_view clientId);
    void RemovePhones(std::int32_t player);
    bool HasPhone(std::int32_t player) const;

    // Sends the notification to all phones of the player, in the background. Phones that are
    // offline for more than `lifetime` seconds never show it.
    void Send(std::int32_t player, const PushNotification& notification, int lifetime = week);
    // If set, receives the notifications instead of the phones. For tests.
    std::function<void(std::int32_t player, const PushNotification&, int lifetime)> onSend;
    // Removes phones that no longer accept notifications. Call this every second.
    void Update();

    const PushKey key;

private:
    GameServer& server;
    std::optional<PushDelivery> delivery;  // set when the first notification is sent
};
