/*
 * Creates, joins and leaves teams by invitation. Apart from InviteQuit, which runs in the
 * background and reports nothing back, the methods return the server's reply and have
 * WithErrorToast tell the player about failures. It takes a general text and a table that gives
 * certain error names a text of their own.
 */
#include "game/account/Api.h"
#include "game/account/requests/InviteRequests.h"
#include "game/data/AppVersion.h"

Task<Response<InviteCreateModel>> Api::InviteCreate(bool fromDouyinMini) {
    const InviteCreateRequest request{fromDouyinMini, GetVersion()};
    return WithErrorToast(Call(request), "组队遇到了一些问题……",
                          {{"AlreadyInTeam", "你已在小队中……"}});
}

void Api::InviteQuit(bool isP1, std::string idInvite) {
    SendInBackground<InviteQuitRequest>(isP1, std::move(idInvite));
}

Task<Response<InviteAcceptModel>> Api::InviteAccept(std::string toUserId, std::string idInvite) {
    const InviteAcceptRequest request{std::move(toUserId), GetVersion(), std::move(idInvite)};
    // The overlay wraps the call alone, and the error message is added around both. The version is
    // in the request because the answer may be that either player's game is too old.
    return WithErrorToast(WithLoadingOverlay(app, Call(request)), "加入遇到了一些问题……",
                          {{"InviteExpired", "组队过期了……"},
                           {"NoValidP2", "小队人满了……"},
                           {"VersionMeNeedUpdate", "游戏版本太低啦，快去升级！"},
                           {"VersionFriendNeedUpdate", "好友的游戏版本太低了……"},
                           {"InviterOffline", "好友离线了……"},
                           {"AlreadyInTeam", "你已在小队中……"}});
}

Task<Response<InviteAcceptModel>> Api::InviteApproved(std::string idInvite) {
    const InviteApprovedRequest request{std::move(idInvite)};
    // If the friend has already left the team again, or if the player has just signed out, there is
    // no message.
    return WithErrorToast(Call(request), "好友加入遇到了一些问题……",
                          {{"InviteExpired", ""}, {"NotSignedIn", ""}});
}
