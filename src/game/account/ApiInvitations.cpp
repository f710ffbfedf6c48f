#include "game/account/Api.h"
#include "game/account/requests/InviteRequests.h"
#include "game/data/AppVersion.h"

void Api::InviteClear() { Go(Ask<InviteClearRequest>()); }

Task<Outcome<InviteCreateModel>> Api::InviteCreate(bool fromDouyinMini) {
    return OrToast(Ask<InviteCreateRequest>(fromDouyinMini, GetVersion()), "组队遇到了一些问题……");
}

void Api::InviteReady(bool isP1, std::string idInvite) {
    Go(Ask<InviteReadyRequest>(isP1, idInvite));
}
void Api::InviteQuit(bool isP1, std::string idInvite) {
    Go(Ask<InviteQuitRequest>(isP1, idInvite));
}
