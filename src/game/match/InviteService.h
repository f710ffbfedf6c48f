#pragma once
#include "game/account/Api.h"
#include "game/account/requests/InviteRequests.h"
#include "game/battle/run/MatchData.h"

struct Notice;

// What the partner is doing.
enum class FriendStatus { Online, Result, Offline, Nofriend };

// A friend asks the player into a team.
struct Invitation {
    std::int32_t userId = 0;
    std::string name;
    std::string inviteId;
    TeamPlayMode mode{};
    bool operator==(const Invitation&) const = default;
};
TeamPlayMode PlayModeOf(std::string_view text);  // on the card of one

// The player's team of two. It lasts from battle to battle until one of them leaves. The game
// server knows whether there is one; whatever was lost on the way, both soon agree with it.
class InviteService final : public Tracked {
public:
    explicit InviteService(App& app);  // which has its Api and ImClient

    // Asks a friend. False when that did not reach them; the player has been told why.
    Task<bool> InviteCreate(std::int32_t toUserId, TeamPlayMode playMode);
    // Asks the whole guild, in its chat; whoever joins first is the partner.
    Task<bool> InviteGuildCreate(std::int32_t toGuildId, TeamPlayMode playMode);
    // What friends ask: the latest, until it is answered. Set it to nothing to decline.
    Property<std::optional<Invitation>> invited;
    void InviteAccept(const Invitation& invitation);  // while they search, it comes back after that
    void OfferAgain();                                // the player is free
    Event<TeamPlayMode> joined;  // the player has accepted, and is in the team now
    void InviteQuit();           // the player leaves
    void OnInvitedFriendQuit(std::string_view inviteId);

    // The first is empty without a team. Watch it to show the friend: they may have changed.
    Property<std::shared_ptr<StructUser>> pairedUser;
    Property<FriendStatus> friendStatus{FriendStatus::Nofriend};
    bool HasPaired() const { return pairedUser.Get() != nullptr; }
    bool IsOwner() const { return isOwner; }  // the one who has invited
    const std::string& GetInviteId() const { return inviteId; }

    // Snowball fights that each has won, since they are a team.
    Property<int> myScore, friendScore;

    void ComeHome();               // the main scene is there
    void AskSoon() { askAt = 0; }  // how the team stands, for who is to see it now

private:
    Task<bool> Ask(std::int32_t user, std::int32_t guild, TeamPlayMode playMode);
    Task<> Accept(Invitation invitation);
    Task<> Offer(Invitation invitation);
    Task<> OnInviteApproved();
    void Pair(const InviteAcceptModel& told, std::string id, bool amOwner);
    void Meet(const InviteAcceptModel& told);
    Task<> StayInTouch();
    void Hear(const Notice& notice);
    void HearReady(const std::string& team);
    void HearStart(const std::string& ticket, bool isSnowballs);
    void HearInvitation(const Notice& notice);

    App& app;
    const Data& data;
    Api& api;
    bool isOwner = false;
    enum class Joining {
        Nobody,
        Accepting,    // a friend's invitation: the game server is to say whether it counts
        ApprovalDue,  // a friend has accepted the player's, who is still in a battle
        Approving,    // the same at home: the game server is to say who the friend is
    };
    Joining joining{};
    std::string inviteId = "0";  // of the team, or of the invitation that awaits its answer
    std::optional<Invitation> postponed;
    InviteAcceptModel partner;  // as the game server has told last
    double askAt = 0;           // how the team stands
};
