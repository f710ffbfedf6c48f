#include "engine/screen/canvas/Markup.h"
#include "game/account/Account.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/SocialRequests.h"
#include "game/battle/run/BattleScene.h"
#include "game/chat/ConversationId.h"
#include "game/chat/ImClient.h"
#include "game/data/Data.h"
#include "game/data/GSubjects.h"
#include "game/data/GuildRules.h"
#include "game/data/StructUser.h"
#include "game/guild/GuildService.h"
#include "game/profile/Likes.h"
#include "game/profile/view/ProfileEarth.h"
#include "game/profile/view/ProfileFriendButtons.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/RetryButton.h"
#include "game/ui/view/Screen.h"
#include "game/ui/view/WeakCallback.h"

namespace {

class ProfileScreen : public Screen {
public:
    ProfileScreen(Object& object, int userId, ItemSchemeType loadout,
                  std::shared_ptr<StructUser> userInBattle);
    void Start() override;
    void Update() override;

private:
    Task<> LoadPlayerProfile();
    void ShowProfile(std::shared_ptr<StructUser> user);

    void OnMore();  // opens a menu to report the player, unfriend them or expel them from the guild
    void DeleteFriend();
    void ActionSheetToKickMember();
    Task<> KickFromGuild();
    RelationshipType Relationship() const;

    const int userId;
    const ItemSchemeType loadout;
    // The shown player's data from the current battle. Null if there is no such data.
    std::shared_ptr<StructUser> userInBattle;
    std::shared_ptr<StructUser> user;  // the loaded player; null until then
    Rect& spinner;
    const bool isInBattle;
};

ProfileScreen::ProfileScreen(Object& object, int userId, ItemSchemeType loadout,
                             std::shared_ptr<StructUser> userInBattle)
    : Screen(object),
      userId(userId),
      loadout(loadout),
      userInBattle(std::move(userInBattle)),
      spinner(holder.AddChild("loading")),
      isInBattle(app.Find<BattleScene>()) {
    titleType = TitleType::NONE;
    showMore = true;
}

void ProfileScreen::Start() {
    Screen::Start();
    more.SetVisible(false);
    onMore.Listen(*this, [this] { OnMore(); });
    spinner.Place(3, 3, 22, 2).Add<Image>("loading");
    if (userInBattle) ShowProfile(userInBattle);
    app.loop.Run(*this, LoadPlayerProfile());
}

void ProfileScreen::Update() {
    spinner.rotation = float(std::fmod(app.loop.clock.realTime, 1.0) * -360);
}

void ProfileScreen::ShowProfile(std::shared_ptr<StructUser> shownUser) {
    spinner.SetVisible(false);
    holder.AddChild("profileFriend")
        .setTransform(ui.screenWidthPad(), holder.size.y, 0, 0)
        .Add<ProfileEarth>(std::move(shownUser));
}

Task<> ProfileScreen::LoadPlayerProfile() {
    const auto response = co_await app.Get<Api>().Info(userId, loadout);
    user = response.data;
    if (!user) {
        spinner.SetVisible(false);
        // The game server has refused to send the profile, because this player's account was
        // deleted. Close the screen.
        if (!userInBattle && IsFinalResponse(response)) co_return HideAnim();
        if (!userInBattle)
            AddRetryButton(holder, [this] {
                spinner.SetVisible(true);
                app.loop.Run(*this, LoadPlayerProfile());
            });
        co_return;
    }
    if (!userInBattle) ShowProfile(user);
    if (userId == app.Get<Data>().MyUserId()) co_return;
    more.SetVisible(true);
    app.Get<GSubjects>().relation.Set(userId, user->relationship);
    if (isInBattle) co_return;
    navigationBar.AddChild("buttons")
        .setTransform(ui.Dp(31), ui.Dp(5), (ui.screenWidth - ui.Dp(31)) / 2, ui.Dp(1))
        .Add<ProfileFriendButtons>(userId, user->profile.name, user->starred);
}

RelationshipType ProfileScreen::Relationship() const {
    return app.Get<GSubjects>().relation.Get(userId).Get().value_or(RelationshipType::NONE);
}

void ProfileScreen::OnMore() {
    auto& sheet = Open<ActionSheet>(app, "ActionSheet");
    const std::optional<Guild>& guild = user->guild.Get();
    if (!isInBattle && guild && guild->id > 0 && AmIOwner(*app.Get<Data>().me, *guild))
        sheet.actions.push_back(
            {"移出公会成员", WeakCallback(*this, [this] { ActionSheetToKickMember(); })});
    if (!isInBattle && Relationship() == RelationshipType::FRIEND)
        sheet.actions.push_back({"删除好友", WeakCallback(*this, [this] { DeleteFriend(); })});
    sheet.actions.push_back({"举报", [&app = app, userId = userId] {
                                 app.Get<Api>().SendInBackground<ReportRequest>(userId, "", 0);
                                 ToastPlayer(app, "举报好了！");
                             }});
}

static Task<> RemoveFriendAndChat(App& app, int userId) {
    const std::string chat = GenConversationIDForSingle(app.Get<Data>().MyUserId(), userId);
    const auto response = co_await RemoveFriend(app, userId);
    if (!response) co_return;
    ToastPlayer(app, "删除好了！");
    (void)co_await app.Get<ImClient>().DeleteConversation(chat);
}

void ProfileScreen::DeleteFriend() {
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {"确定删除", [&app = app, userId = userId] {
             app.loop.Run(app.Get<ImClient>(), RemoveFriendAndChat(app, userId));
         }}};
}

void ProfileScreen::ActionSheetToKickMember() {
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {"确定移出 " + EscapeMarkup(user->profile.name),
         WeakCallback(*this, [this] { app.loop.Run(*this, KickFromGuild()); })}};
}

Task<> ProfileScreen::KickFromGuild() {
    const bool isRemoved =
        co_await app.Get<GuildService>().GuildKickMemberAsync(user->guild.Get()->id, userId);
    if (isRemoved) user->guild.Set({});
}

}  // namespace

void OpenProfile(App& app, int userId, ItemSchemeType loadout,
                 std::shared_ptr<StructUser> userInBattle) {
    Open<ProfileScreen>(app, "VCHome", userId, loadout, std::move(userInBattle)).Show();
}
