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

// A player's way into the battle and out of it: it connects, tries once more when the link is lost,
// and then leaves the choice to the player.
class BattleNetClient final : public Component {
public:
    explicit BattleNetClient(Object& object);
    void Begin();
    void Update() override;

    Property<std::string> loading;  // the words on the veil; empty without one
    Property<std::optional<BattleAlert>> alert;
    void PressAlert();

    bool isReading = false;  // the player is shown who comes along, and not ready for the room

    void ForceQuit();       // the player leaves for good
    Event<> quit;           // back to the main scene
    Event<> companionLeft;  // for good, before the last room

private:
    void Connect();
    void Reconnect();
    void OnConnected();
    void OnDisconnected(const Net::News& news);
    void OnOtherPlayerQuit();
    void CountDown();
    void GiveUp(std::string text, std::string button);
    void Quit();

    double Now() const { return app.loop.clock.real; }
    bool IsOver() const;  // for this player: it sees the result

    BattleScene& scene;
    NetSession& session;
    int retries = 1;             // left, without asking
    bool willTellQuit = false;   // the companion's
    bool willReconnect = false;  // on the alert's button; else it quits
    std::optional<double> triedAt, lostAt, quitAt;
    double awakeAt = 0;  // the last frame: while a phone sleeps, the battle goes on without it
};
