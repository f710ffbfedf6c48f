#pragma once
#include "game/account/Api.h"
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
    void InviteAccept(const Invitation& invitation);
    Event<TeamPlayMode> joined;  // the player has accepted, and is in the team now
    void InviteQuit();           // the player leaves
    void OnInvitedFriendQuit(std::string_view inviteId);

    // The first is empty without a team. Watch it to show the friend.
    Property<std::shared_ptr<StructUser>> pairedUser;
    Property<FriendStatus> friendStatus{FriendStatus::Nofriend};
    bool HasPaired() const { return pairedUser.Get() != nullptr; }
    bool IsOwner() const { return isOwner; }  // the one who has invited
    const std::string& GetInviteId() const { return inviteId; }

    // Snowball duels that each has won, since they are a team.
    Property<int> myScore, friendScore;
    void AddScore(bool isMeWin);

    void ComeHome();  // the main scene is there

private:
    Task<bool> Prepare();
    Task<bool> CreateInGuild(std::int32_t toGuildId, TeamPlayMode playMode);
    Task<bool> Create(std::int32_t toUserId, TeamPlayMode playMode);
    Task<> Accept(Invitation invitation);
    Task<> OnInviteApproved();
    void Pair(std::shared_ptr<StructUser> user, std::string id, bool amOwner);
    Task<> StayInTouch();
    void Hear(const Notice& notice);
    void HearStart(const Notice& notice);
    void HearInvitation(const Notice& notice);

    App& app;
    const Data& data;
    Api& api;
    bool isOwner = false;
    bool isApproving = false;
    std::optional<Invitation> unanswered;  // accepted, and nobody said whether it counts
    bool isApprovalDue = false;            // a friend has accepted while the player was in a battle
    std::string inviteId = "0";  // of the team, or of the invitation that awaits its answer
};
