#pragma once
#include "game/account/requests/SocialRequests.h"
#include "game/battle/run/MatchData.h"
#include "game/kit/view/Dialog.h"

class FriendsAndInviteList;

// The player's friends, to ask one into a team.
class AlertFriendsVsInvite : public Dialog {
public:
    using Dialog::Dialog;
    void Start() override;

    std::vector<FriendData> users;  // the first page
    TeamPlayMode playMode = TeamPlayMode::PVE;

private:
    Task<> LoadMore();
    void LookForMore();

    FriendsAndInviteList* list = nullptr;
    bool isLoading = false, isLoadFinish = false;
};

// Fetches the first page, and opens it.
void AlertInviteAndFriendsLoadAsync(App& app, TeamPlayMode playMode);
