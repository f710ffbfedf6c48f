#include "game/home/view/CommunityGroup.h"

#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/ui/view/OpenLink.h"

void CommunityGroup::FetchLink() { app.loop.Run(*this, FetchLinkAsync()); }

Task<> CommunityGroup::FetchLinkAsync() {
    const Response<BasicClass> response = co_await app.Get<Api>().Call<QQGroupURLRequest>();
    if (response) link = response.data.content;
}

void CommunityGroup::Open() const { OpenLink(app, link); }
