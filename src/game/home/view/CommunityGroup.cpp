#include "game/home/view/CommunityGroup.h"

#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/ui/view/OpenLink.h"

void CommunityGroup::FetchLink() { app.loop.Run(*this, AskLink()); }

Task<> CommunityGroup::AskLink() {
    const Response<BasicClass> group = co_await app.Get<Api>().Call<QQGroupURLRequest>();
    if (group) link = group.data.content;
}

void CommunityGroup::Open() const { OpenLink(app, link); }
