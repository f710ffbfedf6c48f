#pragma once
#include <optional>
#include <string>

#include "engine/net/NetSession.h"

class BattleScene;

// A question over everything, with one button.
struct BattleAlert {
    std::string text, button;
    bool operator==(const BattleAlert&) const = default;
};

// A player's way into the battle and out of it. All that the player sees of it is told by where it
// stands. For who has lost the link, the server keeps their place a while: see BattleNetManager.
class BattleNetClient final : public Component {
public:
    explicit BattleNetClient(Object& object);
    void Begin();
    void Update() override;

    enum class ConnectionState {
        Joining,       // the first try: whoever comes along is still being shown
        RetryingJoin,  // a veil: the second and last
        Joined,        // nothing: all is well, or the result is there and needs no link
        Reconnecting,  // a veil: the link was lost, or the player has tapped, and there is one try
        ReconnectPrompt,  // a question, whose seconds run out; behind it, try follows try
        Failed,           // why there is no way back, and a button that leads home
        Leaving,          // nothing: the server is to hear of it first
        Left,             // the way home
    };
    bool IsReconnecting() const {
        return connectionState == ConnectionState::RetryingJoin ||
               connectionState == ConnectionState::Reconnecting;
    }
    std::optional<BattleAlert> Alert() const;
    void PressAlert();

    bool isShowingIntro = false;  // the player is shown who comes along, and not ready for the room

    void ForceQuit();       // the player leaves for good
    Event<> quit;           // back to the main scene
    Event<> companionLeft;  // for good, before the last room

private:
    void Connect(ConnectionState shown);
    void HandleConnectionFailure();
    void OnDisconnected(const Net::TransportEvent& news);
    void OnOtherPlayerQuit();
    void Close(std::string text, std::string button);
    void Quit();

    double Now() const { return app.loop.clock.realTime; }
    int SecondsLeft() const;  // to come back
    bool IsOver() const;      // for this player: it sees the result

    BattleScene& scene;
    NetSession& session;
    ConnectionState connectionState = ConnectionState::Joining;
    double attemptStartedAt = 0;  // of the latest try, or of the farewell
    double disconnectedAt = 0;    // the link that was there
    bool hasWon = false;          // before it was lost
    BattleAlert failureAlert;     // what is said then
    bool willTellQuit = false;    // the companion's
    double lastFrameAt = 0;  // the last frame: while a phone sleeps, the battle goes on without it
};
