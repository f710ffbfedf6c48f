#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/net/NetSession.h"
#include "game/battle/run/BattleNetBridge.h"
#include "game/battle/run/RunResult.h"

class BattleScene;
class Player;

// What has become of a player's place in the battle. A cut line changes it only once the transport
// gives the link up, after some seconds of silence. CutLine excuses hits until then.
enum class Status {
    None,          // kept: its player has not come yet
    NoShow,        // not kept: they have not come in time. Once the other one drops out, they may
    Connected,     // taken: its player is here
    Disconnected,  // kept: who comes back in time goes on as they left, or has lost to the other
    Kicked,        // gone for good: its player has said farewell, or did not come back
};

// Runs the battle for its players, on the server or the host: lets them in, keeps the place of who
// drops out, moves them from room to room, and ends when nobody is left or the time is over.
class BattleNetManager final : public Component {
public:
    explicit BattleNetManager(Object& object);
    ~BattleNetManager() override;
    void Begin();
    void Update() override;

    // What the players' parts report.
    void SavePlayerState(const Player& player);  // as it despawns
    void ForceQuit(ClientId client);
    void KickPlayer(std::int32_t userId);  // for good; its battle is elsewhere
    void TransferStart();                  // one more is at the door
    void PlayerReady();                    // one more is in the room
    void GoToRoom(int indexPass);          // with all who play, to a later room

    Event<> passStarted;  // all are there
    // How the run has ended, by user id: at first for who is gone, then for all.
    Event<const std::map<std::int32_t, RunOutcome>&> outcomesDecided;
    Event<std::int32_t> playerMissing;  // a player who has not come in time, though another has
    bool IsDecided() const { return isDecided; }
    bool IsOver() const;        // and everything is said
    bool AwaitsPlayer() const;  // who has dropped out, or not come yet
    bool IsSnowballFightOver() const;

private:
    struct BattleUser;

    void OpenServer();
    void Admit(ClientId client, std::int32_t userId);
    void ExtendJoinDeadline(double seconds);
    void ExpireReservations();
    void MarkNoShow(BattleUser& user);
    void ReportNoShows();
    void StartPass();
    void ReportQuitters();             // how the run has ended for who has left it
    void Decide();                     // and for all, for good
    void ShutDown(const char* words);  // for who is still there
    bool HasNoOpponent() const;

    double Elapsed() const { return app.loop.clock.time - startedAt; }
    bool IsAlive(const BattleUser& user) const;
    RunOutcome GetOutcome(const BattleUser& user) const;
    double SecondsLeft() const;  // of the battle
    NoticeNetworkData Notice() const;
    Player* PlayerOf(const BattleUser& user) const;
    template <class Test>
    bool AllPlayers(Test test) const;  // of those who are not gone

    BattleScene& scene;
    NetSession& session;
    WeakRef<BattleNetBridge> bridge;
    std::vector<BattleUser> users;
    double startedAt;
    int begunPass = -1;
    std::optional<double> passStartsAt, endedAt;
    bool isDecided = false;
};
