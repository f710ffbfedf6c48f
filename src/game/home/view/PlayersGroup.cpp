#include "game/home/view/PlayersGroup.h"

#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/kit/view/OpenLink.h"

void PlayersGroup::Ask() { app.loop.Run(*this, AskLink()); }

Task<> PlayersGroup::AskLink() {
    const Outcome<BasicClass> group = co_await app.Get<Api>().Ask<QQGroupURLRequest>();
    if (group) link = group.data.content;
}

void PlayersGroup::Open() const { OpenLink(app, link); }
