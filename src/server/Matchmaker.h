#pragma once
#include <map>
#include <vector>

#include "game/account/requests/MatchRequests.h"
#include "server/MatchmakingTable.h"

class GameServer;

// Finds companions and battles for players. It knows what each player is doing; MatchmakingTable.h
// shows how that changes.
class Matchmaker {
public:
    explicit Matchmaker(GameServer& server) : server(server) {}

    static constexpr int reactionTimeout = 4;  // seconds until phones should connect to a battle
    static constexpr int maxPenalty = 60;      // seconds, see Penalize

    // A search for a battle, and the battle that it finds. Friends who search together have the
    // same ticket. All times come from MonotonicSeconds.
    struct Search {
        bool isTeam = false;
        std::int32_t companion = 0;  // the friend, or the stranger with whom the player was matched
        std::int32_t version = 0;    // of the app
        std::int32_t mode = 0;       // a TeamPlayMode
        std::int32_t level = 0;      // the player's level, if they search alone
        std::string ticket{};
        std::int32_t battle = 0;  // number of the battle that was found; 0 if none
        std::int64_t startedAt = 0;
        std::int64_t secondsInPool = 0;  // seconds in which the player was available or matched
        int timesAbandoned = 0;          // how often strangers have left after the match
        std::int64_t lastAbandonedAt = 0;
    };

    // What the game server knows about a player outside of their account.
    struct Player {
        std::int32_t id = 0;
        MatchmakingState state{};
        Search search{};               // empty when idle, and in a battle without other players
        RequestId latestRequest{};     // the latest request that has changed what the player does
        std::int64_t activeAt = 0;     // when the phone was last known to continue the search
        bool wasListening = false;     // whether it was connected for notices at that time
        std::int64_t matchableAt = 0;  // earliest time of the next match
        int penalties = 0;             // number of recent penalties, see Penalize
        std::int64_t penalizedUntil = 0;
        std::int64_t homeAt = 0;    // last report that the player is at home; 0 if it is outdated
        std::int32_t calledBy = 0;  // the friend who was the last to start a search for both
        std::string_view refusal =
            matchmaking::gone;  // sent to a phone that polls a search after its end

        bool IsAtHome() const { return state != MatchmakingState::InBattle && homeAt > 0; }
    };
    Player& operator[](std::int32_t id);

    void Apply(Player& player, const MatchmakingEvent& event);  // the only way to change a state
    void BeginSearch(Player& player, const MatchmakingEvent& event, Search search);
    void JoinFriend(Player& player,
                    const Player& caller);  // adds the player to the caller's search
    void MarkActive(Player& player) const;  // call this when the phone continues the search
    bool AcceptRequest(Player& player) const;
    // Returns whether the current request comes from the app that has sent the player's latest one.
    bool IsFromSameApp(const Player& player) const;
    MatchTicket Describe(const Player& player) const;  // an empty ticket if there is none

    // Returns the player with whom this one was matched, or the friend who has joined the search.
    Player* CompanionOf(const Player& player);
    // Returns whether the companion is in the battle, or enters it, and still has the app open.
    bool IsCompanionWaiting(const Player& player);
    bool HasClosedApp(const Player& player) const;
    // Returns the friend who has started a search for both, if the player has not joined it.
    Player* CallerOf(const Player& player);

    // Makes a player wait before the next match with a stranger.
    void Penalize(std::int32_t id);
    void ClearPenalty(std::int32_t id) { players[id].penalties = players[id].penalizedUntil = 0; }

    void Update();  // ends searches of silent phones, and finds battles; call this between requests

private:
    void EndSearch(Player& player, std::string_view refusal);
    void FindBattles(const std::vector<Player*>& candidates);
    bool CanBeMatched(const Player& player) const;
    Player* FindStranger(const Player& player);

    GameServer& server;
    std::map<std::int32_t, Player> players;
    std::vector<Player*> searching;  // have a ticket and are not in a battle yet; the oldest first
    std::int64_t updatedAt = 0;
};
