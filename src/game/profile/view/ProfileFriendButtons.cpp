#include "game/profile/view/ProfileFriendButtons.h"

#include "game/account/requests/SocialRequests.h"
#include "game/data/GSubjects.h"
#include "game/profile/Likes.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/WeakCallback.h"

ProfileFriendButtons::ProfileFriendButtons(Object& object, int userId, std::string friendName,
                                           bool starred)
    : Component(object),
      ui(app.Get<UiKit>()),
      userId(userId),
      friendName(std::move(friendName)),
      starred(starred),
      primaryButton(GetOrAddRect(object).AddChild("buttonPrimary").Place(20, 5, 5.5f, 0)),
      secondaryButton(GetOrAddRect(object).AddChild("buttonSecondary").Place(15, 5, 16, 0)),
      primaryButtonText(ui.Button(primaryButton, "")),
      secondaryButtonText(ui.Button(secondaryButton, "", ButtonType::WhiteLight)) {
    OneClickRx(primaryButton, [this] { OnPrimaryButtonTapped(); });
    OnTap(secondaryButton, [this] { ShowStarDialog(); });
    app.Get<GSubjects>().relation.Get(userId).Watch(*this,
                                                    [this](Relation::OptionalRelationship now) {
                                                        SetUI(now.value_or(RelationshipType::NONE));
                                                    });
}

void ProfileFriendButtons::SetUI(RelationshipType now) {
    const bool wasFriend = std::exchange(relationship, now) == RelationshipType::FRIEND;
    const bool isFriend = now == RelationshipType::FRIEND;
    if (wasFriend && !isFriend) starred = false;
    primaryButtonText.text = isFriend                          ? "私信"
                             : now == RelationshipType::MELIKE ? "已赞"
                             : now == RelationshipType::LIKEME ? "回赞"
                                                               : "点赞";
    const bool isLiked = now == RelationshipType::MELIKE;
    primaryButton.object.Find<UiButton>()->SetTypeButton(isLiked ? ButtonType::WhiteLight
                                                                 : ButtonType::Blue);
    primaryButtonText.style.color = isLiked ? UiKit::black : UiKit::white;
    primaryButton.Place(isFriend ? 15 : 20, 5, isFriend ? 0 : 5.5f, 0);
    secondaryButton.SetVisible(isFriend);
    UpdateStarButton();
}

void ProfileFriendButtons::OnPrimaryButtonTapped() {
    if (relationship == RelationshipType::MELIKE) return ActionSheetToDislike();
    if (relationship == RelationshipType::FRIEND) {
        PlaySFX(app, "tap");
        return SwitchToChat(app, userId, friendName);
    }
    PlaySFX(app, "like");
    app.loop.Run(*this, Like());
}

Task<> ProfileFriendButtons::Like() {
    const Response<> response = co_await ::Like(app, userId);
    if (response) ToastPlayer(app, "点赞好了！");
}

void ProfileFriendButtons::ActionSheetToDislike() {
    PlaySFX(app, "tap");
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {"取消点赞", WeakCallback(*this, [this] { app.loop.Run(*this, Dislike()); })}};
}

Task<> ProfileFriendButtons::Dislike() {
    const Response<> response = co_await Unlike(app, userId);
    if (response) ToastPlayer(app, "取消点赞好了！");
}

void ProfileFriendButtons::UpdateStarButton() {
    secondaryButtonText.text = starred ? "已星标" : "星标";
}

void ProfileFriendButtons::ShowStarDialog() {
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.stringTitle = "星标好友";
    alert.stringContent = "设星标后，好友会在\n好友列表、私信列表置顶显示";
    alert.stringButton = "设星标";
    alert.stringButtonVice = "取消星标";
    alert.showCloseButton = true;
    const auto makeCallback = [this](bool willStar) {
        return WeakCallback(*this, [this, willStar] { app.loop.Run(*this, StarFriend(willStar)); });
    };
    alert.OnClick = makeCallback(true);
    alert.OnClickVice = makeCallback(false);
}

Task<> ProfileFriendButtons::StarFriend(bool willStar) {
    if (starred != willStar) {
        auto& api = app.Get<Api>();
        const RefusalTexts refusals{{"StarLimitExceeded", "最多只能有 5 个星标好友……"}};
        const Response<> response = co_await api.WithErrorToast(
            api.Call<StarFriendRequest>(userId, willStar), "网络遇到了一些问题……", refusals);
        if (!response) co_return;
        starred = willStar;
        UpdateStarButton();
        app.Get<GSubjects>().relation.starChanged.Emit(userId, willStar);
    }
    ToastPlayer(app, willStar ? "已设为星标好友" : "已取消星标");
}
