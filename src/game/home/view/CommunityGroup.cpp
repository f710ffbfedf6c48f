#include "game/home/view/CommunityGroup.h"

#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/ui/view/OpenLink.h"

void CommunityGroup::FetchChatGroupLink() { app.loop.Run(*this, FetchChatGroupLinkAsync()); }

Task<> CommunityGroup::FetchChatGroupLinkAsync() {
    const Response<BasicClass> response = co_await app.Get<Api>().Call<QQGroupURLRequest>();
    if (response) chatGroupLink = response.data.content;
}

void CommunityGroup::Open() const { OpenLink(app, chatGroupLink); }
