#include "game/home/view/CommunityGroup.h"

#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/ui/view/OpenLink.h"

void CommunityGroup::FetchGroupLink() { app.loop.Run(*this, FetchGroupLinkAsync()); }

Task<> CommunityGroup::FetchGroupLinkAsync() {
    const Response<BasicClass> response = co_await app.Get<Api>().Call<QQGroupURLRequest>();
    if (response) groupLink = response.data.content;
}

void CommunityGroup::Open() const { OpenLink(app, groupLink); }
