#pragma once
#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/battle/run/MatchData.h"
#include "game/kit/view/Dialog.h"
#include "game/kit/view/Pager.h"

class FriendsAndInviteList;

// A list of other players: friends, to look at or to ask into a team, and those whom one side has
// liked so far. Above friends, or alone, stands the way to bring new players.
class AlertFriendsVsInvite : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

    FriendsVsType type{};
    std::vector<FriendData> users;  // the first page
    TeamPlayMode playMode = TeamPlayMode::PVE;

private:
    void Fit();  // as high as its rows ask for, and the screen allows
    void FillList();
    void AddHead(float top);
    void Append(const std::vector<FriendData>& page);
    Task<> AddNewFriends();
    Task<Pager::Page> LoadMore();

    FriendsAndInviteList* list = nullptr;
    float header = 0;  // units
};

// Fetches the first page, and opens it. The mode is what friends are asked to play.
void AlertInviteAndFriendsLoadAsync(App& app, FriendsVsType type,
                                    TeamPlayMode playMode = TeamPlayMode::PVE);
