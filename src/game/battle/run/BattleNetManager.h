#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/net/NetSession.h"

class BattleNetBridge;
class BattleScene;
class Player;
enum class RunOutcome : std::int32_t;
struct NoticeNetworkData;

// Whether a player takes part in the battle. If the network fails, a player stays Connected until
// the connection times out.
enum class Status {
    None,  // the player has not joined yet; the place is reserved
    // The player has not joined in time. When the other player joins, loses the connection or
    // rejoins, this player gets more time and can still join.
    NoShow,
    Connected,
    // The player has lost the connection; the place is reserved. If they rejoin in time, they
    // continue where they were. During a snowball fight, this is a defeat.
    Disconnected,
    Kicked,  // the player has quit, was matched for a newer battle or has not rejoined in time
};

// Runs the battle for all players, on the server or on the host. It admits players, reserves the
// places of those who lose the connection, moves all players from room to room, and ends the
// battle, for example when no player is left or the time is up.
class BattleNetManager final : public Component {
public:
    explicit BattleNetManager(Object& object);
    ~BattleNetManager() override;
    void StartBattle();
    void Update() override;

    // Removes the player of this client for good.
    void ForceQuit(ClientId client);
    // Removes a player for good.
    void KickPlayer(std::int32_t userId);
    // Moves all players to the next room if the enemies are dead and all players are in the door.
    void GoToNextRoomIfReady();
    // Starts the fight if all players have arrived in the room, at the latest one second after the
    // first call. In the first room there is no such limit, but fighters can act from the first
    // call on, so that a player need not wait for the companion.
    void StartFightInRoomIfReady();
    void GoToRoom(int indexPass);  // moves all players to a later room

    // Results by user id. Emitted with all players who have left for good when one of them leaves,
    // and at the end with everyone.
    Event<const std::map<std::int32_t, RunOutcome>&> outcomesDecided;
    // The user id of a player who has let the companion down: one who has not joined, or has left
    // for good soon after the start. Only emitted if the companion has joined. It may be emitted
    // several times for the same player.
    Event<std::int32_t> playerMissing;
    bool HasDecidedOutcomes() const { return hasDecidedOutcomes; }
    bool IsOver() const;  // true from a few seconds after the end of the battle
    bool CanAnotherPlayerJoin() const;
    bool IsAwaitingNewPlayer() const;  // whether a player has not joined for the first time yet

private:
    struct BattleUser;

    void OpenServer();
    void SavePlayerState(const Player& player);
    void AcceptPlayer(ClientId client, std::int32_t userId);
    void ExtendJoinDeadline(double seconds);
    void RemovePlayersWhoTimedOut();
    void ReportMissingPlayers();
    void StartFightInRoom();
    void ReportQuitters();  // sends the results of players who have left for good
    void DecideOutcomes();  // makes the results of all players final and sends them
    // Players who are still connected see `message`.
    void ShutDownBattle(const char* message);
    bool HasNoOpponent() const;
    bool IsSnowballFightOver() const;
    bool IsAnyoneConnected() const;

    double GetElapsedSeconds() const { return app.loop.clock.time - startedAt; }
    bool IsAlive(const BattleUser& user) const;
    RunOutcome GetOutcome(const BattleUser& user) const;
    double GetBattleSecondsLeft() const;
    NoticeNetworkData GetReasonToWait() const;
    Player* FindPlayer(const BattleUser& user) const;
    // ignores players who have left for good or have not joined in time
    template <class Test>
    bool IsTrueForAllPlayers(Test test) const;

    BattleScene& scene;
    NetSession& session;
    WeakRef<BattleNetBridge> netBridge;
    std::vector<BattleUser> users;
    double startedAt;
    int lastRoomWithStartedFight = -1;
    std::optional<double> roomFightStartsAt, battleEndedAt;
    bool hasDecidedOutcomes = false;
};
