#pragma once
#include "engine/core/App.h"
#include "game/account/Api.h"
#include "game/account/requests/MatchRequests.h"
#include "game/battle/run/MatchData.h"
#include "game/data/Data.h"
#include "game/match/InviteService.h"

// How far the search for a battle has come. Match buttons show it.
enum class MatchLook { Normal, Matching, UnCancel };

// One search for a battle. It changes nothing but itself: who has begun it looks each frame how far
// it is, and destroys its object to be rid of it.
class MatchSearch final : public Component {
public:
    explicit MatchSearch(Object& object);

    // It is begun by one of these.
    Task<> Single();
    Task<> Team(TeamPlayMode mode);     // with the friend in the player's team
    Task<> Follow(std::string ticket);  // that the friend has for both
    Task<> Stop(std::string ticket);    // of the search before, unless somebody comes by now

    std::string ticketId;    // empty until there is one
    bool isCalled = false;   // by the friend
    bool isSecond = false;   // to start: the friend's call comes
    bool isLeaving = false;  // the friend who has called, unless they come
    bool IsWithFriend() const { return !alone; }

    enum class Stage {
        Begun,       // the game server has not said yet that it looks for somebody
        Looking,     // and has found nobody yet
        Stopping,    // as the player wishes
        Found,       // a battle, which is being opened
        Forgotten,   // the player was in another app for a while, or the game server starts anew
        FriendAway,  // for too long
        Failed
    };
    Stage stage{};

    struct End {
        std::optional<MatchStruct> battle;   // to enter now; none when it has failed:
        const char* words = "匹配失败了……";  // then these tell the player
        bool endsTeam = false;
    };
    std::optional<End> end;

private:
    Task<> AwaitEquipment();
    Task<bool> Create(CreateTicketRequest ask);
    Task<> WaitForMatch();
    Stage Read(const Outcome<MatchTicket>& answer, bool isOverdue) const;
    Task<> WaitForRoomReadyToConnect(Assignment assignment);  // without an end if it has gone
    Task<bool> Agree(TeamStartPreRequest ask);
    Task<> CallFriend(TeamStartRequest start);

    Data& data;
    Api& api;
    const InviteService& invites;
    std::string room;  // the latest that was found
    int triesForRoom = 0;
    double heardAt = 0;                        // the game server, about the ticket
    std::optional<CreateTicketRequest> alone;  // what a search for anyone asks for
    // A team's battle opens once they have come.
    std::optional<double> friendDueAt;
};
