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

// The player's team of two. It lasts from battle to battle until one of them leaves.
class InviteService final : public Tracked {
public:
    explicit InviteService(App& app);  // which has its Api and NoticeListener

    void InviteCreate(std::int32_t toUserId, TeamPlayMode playMode);  // asks a friend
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

    void ComeHome();  // the main scene is there

private:
    Task<> Create(std::int32_t toUserId, TeamPlayMode playMode);
    Task<> Accept(Invitation invitation);
    Task<> OnInviteApproved();
    void Pair(std::shared_ptr<StructUser> user, bool amOwner);
    void Hear(const Notice& notice);

    App& app;
    const Data& data;
    Api& api;
    bool isOwner = false;
    bool isApprovalDue = false;  // a friend has accepted while the player was in a battle
    std::string inviteId = "0";  // of the team, or of the invitation that awaits its answer
};
