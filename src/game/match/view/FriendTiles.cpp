#include "game/match/view/FriendTiles.h"

#include "engine/core/Storage.h"
#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/match/view/AlertFriendsVsInvite.h"
#include "game/ui/view/OneClick.h"

static constexpr struct {
    FriendsVsType type;
    const char *name, *icon, *text;
} tiles[] = {
    {FriendsVsType::Friends, "friends", "friends", "好友"},
    {FriendsVsType::MeLike, "meLike", "liked", "我赞过"},
    {FriendsVsType::LikeMe, "likeMe", "likedMe", "赞过我"},
};

FriendTiles::FriendTiles(Object& object) : Component(object) {
    const UiKit& ui = app.Get<UiKit>();
    Rect& rect = GetOrAddRect(object);
    ui.Card(rect);
    float left = 0.125f;
    for (const auto& tile : tiles) {
        constexpr float width = 14.25f;
        Rect& button = rect.AddChild(tile.name).Place(width, 11, left, 0);
        left += width;
        Rect& icon = button.AddChild("icon").Place(4, 4, 5.125f, 2);
        icon.Add<Image>(tile.icon);
        button.AddChild("text")
            .Place(width, 3, 0, 6.5f)
            .Add<Label>(tile.text, ui.Font(13, UiKit::black, Align::Centre));
        const bool isLikeMe = tile.type == FriendsVsType::LikeMe;
        if (isLikeMe) {
            badge = &icon.AddChild("badge").Place(1.2f, 1.2f, 3.2f, -0.4f);
            badge->Add<Image>("", UiKit::red).cornerRadius = ui.Dp(0.6f);
            badge->SetVisible(false);
        }
        OnTap(button, [this, isLikeMe, type = tile.type] {
            if (isLikeMe) badge->SetVisible(false);
            AlertInviteAndFriendsLoadAsync(app, type);
        });
    }
}

void FriendTiles::Start() { app.loop.Run(*this, CheckBadge()); }

Task<> FriendTiles::CheckBadge() {
    const Response<BasicClass> latest = co_await app.Get<Api>().Call<LikeMeTimeRequest>();
    const std::string seen = app.Get<Storage>().GetString("TimeVisitLikeMe");
    if (latest && latest.data.ToNumber().value_or(0) > std::atoll(seen.c_str()))
        badge->SetVisible(true);
}
