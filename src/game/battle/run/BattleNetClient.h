#pragma once
#include <limits>
#include <optional>
#include <string>

#include "engine/net/NetSession.h"

class BattleScene;

struct BattleAlert {  // covers the whole screen and has one button
    std::string text, buttonText;
    bool asksBeforeLeaving = false;  // the button ends a battle that could still continue
    bool operator==(const BattleAlert&) const = default;
};

// Connects a player to the battle, reconnects after a lost connection, and leaves the battle.
class BattleNetClient final : public Component {
public:
    explicit BattleNetClient(Object& object);
    void JoinBattle();
    void Update() override;

    enum class ConnectionState {
        // First attempt to connect, while the loading screen still shows the companion.
        JoiningBattle,
        // Second and last attempt to connect, behind a loading overlay.
        RetryingJoin,
        // The client is connected, or shows the result of the battle and needs no connection any
        // more. There is no loading overlay.
        JoinedBattle,
        // One attempt after the connection was lost or the player has tapped "reconnect", behind a
        // loading overlay.
        Reconnecting,
        // An alert with a countdown has a button to reconnect. The client also keeps trying to
        // reconnect if the player does not press it. If the server waits for longer than the
        // countdown, the button then leaves the battle.
        ReconnectPrompt,
        // an alert shows why there is no connection; its button leads to the home screen
        Failed,
        // The client has told the server that it quits, and waits for the server to close the
        // connection.
        LeavingBattle,
        LeftBattle,  // the player returns to the home screen
    };
    bool IsReconnecting() const {
        return connectionState == ConnectionState::RetryingJoin ||
               connectionState == ConnectionState::Reconnecting;
    }
    std::optional<BattleAlert> GetConnectionAlert() const;
    void PressAlertButton();

    // The loading screen still shows the companion, so the player is not ready for the first room.
    bool isShowingIntro = false;

    void ForceQuit();      // leaves the battle for good
    Event<> battleExited;  // the battle is left: show the home screen
    // the companion has left for good before the last room, or has not joined in time, and this
    // player plays on
    Event<> companionLeftBattle;

private:
    void ConnectToBattle(ConnectionState newState);
    void HandleConnectionFailure();
    void OnDisconnected(const Net::TransportEvent& event);
    void OnCompanionQuit();
    void LeaveWithAlert(std::string text, std::string buttonText);
    void LeaveLostBattle();
    void FinishLeaving();

    double Now() const { return app.loop.clock.realTime; }
    int GetReconnectSecondsLeft() const;
    bool IsServerStillWaiting() const;
    bool HasResult() const;

    BattleScene& scene;
    NetSession& session;
    ConnectionState connectionState = ConnectionState::JoiningBattle;
    double joinOrLeaveStartedAt = 0;  // start of the latest attempt to connect or to quit
    // time of the last frame before the client noticed that the connection was lost
    double disconnectedAt = 0;
    bool hasWon = false;  // whether the player had won before the connection was lost
    BattleAlert failureAlert;
    // when `failureAlert` closes by itself; infinite if it waits for a tap
    double alertEndsAt = std::numeric_limits<double>::infinity();
    bool mustReportCompanionQuit = false;  // whether to show that the companion has left
    // Time of the last frame. If the phone sleeps and the connection is lost, the time to reconnect
    // counts from the last frame before the sleep, because the battle went on meanwhile.
    double lastFrameAt = 0;
};
