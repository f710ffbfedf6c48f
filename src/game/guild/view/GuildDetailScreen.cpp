#include "game/guild/view/GuildDetailScreen.h"

#include "game/account/Api.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/GuildMemberRequests.h"
#include "game/account/requests/SocialRequests.h"
#include "game/battle/run/BattleScene.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"
#include "game/guild/GuildService.h"
#include "game/guild/view/GuildDetailView.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/RunInScene.h"
#include "game/ui/view/WeakCallback.h"

GuildBar::GuildBar(Object& object)
    : Component(object), chatButton(GetOrAddRect(object).AddChild("chat").Place(20, 5, 0, 1)) {
    const UiKit& ui = app.Get<UiKit>();
    chatButton.setXLeft((ui.screenWidth - ui.Dp(20)) / 2);
    ui.Button(chatButton, "公会群聊");
    OnTap(chatButton, [this] { OpenGuildChat(app, guild.id, guild.name); });
    app.Get<Data>().me->guild.Watch(*this, [this](const auto&) { Show(guild); });
    app.Get<Data>().account.Watch(*this, &MyAccount::myGuild,
                                  [this](const std::optional<GuildDetail>& myGuild) {
                                      if (myGuild && myGuild->guild.id == guild.id)
                                          Show(myGuild->guild);
                                  });
}

void GuildBar::Show(const Guild& newGuild) {
    guild = newGuild;
    chatButton.SetVisible(guild.id > 0 && AmIInGuild(*app.Get<Data>().me, guild) &&
                          !app.Find<BattleScene>());
}

// The menu's actions apply to the guild that the page shows now, even if the page shows another
// guild when the player chooses an action.
void GuildBar::ShowGuildMenu() {
    const GuildRole role = GetRoleInGuild(*app.Get<Data>().me, guild);
    auto& actions = Open<ActionSheet>(app, "ActionSheet").actions;
    if (role == GuildRole::Leader) {
        actions = {
            {"解散公会", WeakCallback(*this, [this, id = guild.id] { ConfirmLeave(id, true); })}};
        return;
    }
    actions = {{"举报", [&app = app, guild = guild] {
                    app.Get<Api>().SendInBackground<ReportRequest>(guild.user, "公会 " + guild.name,
                                                                   0);
                    ToastPlayer(app, "举报好了！");
                }}};
    if (role == GuildRole::Member)
        actions.push_back(
            {"退出公会", WeakCallback(*this, [this, id = guild.id] { ConfirmLeave(id, false); })});
}

void GuildBar::ConfirmLeave(int guildId, bool isLeader) {
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {isLeader ? "确定解散" : "确定退出",
         WeakCallback(*this, [=, this] { app.loop.Run(*this, LeaveGuild(guildId, isLeader)); })}};
}

Task<> GuildBar::LeaveGuild(int guildId, bool isLeader) {
    auto& service = app.Get<GuildService>();
    const bool hasLeft =
        co_await (isLeader ? service.GuildDisbandAsync(guildId) : service.GuildExitAsync(guildId));
    if (hasLeft && onGuildLeft) onGuildLeft();
}

namespace {

class GuildDetailScreen : public Screen {
public:
    GuildDetailScreen(Object& object, GuildDetail guild) : Screen(object), guild(std::move(guild)) {
        const bool isInBattle = app.Find<BattleScene>();
        titleContent = isInBattle ? "公会详情" : "";
        showMore = !isInBattle;
    }

    void Start() override {
        Screen::Start();
        auto& bar = navigationBar.Add<GuildBar>();
        bar.Show(guild.guild);
        bar.onGuildLeft = [this] { (void)app.Get<Screens>().DismissAllVCs(true, false); };
        onMore.Listen(bar, [&bar] { bar.ShowGuildMenu(); });
        holder.AddChild("guildDetailContent")
            .setTransform(ui.screenWidthPad(), holder.size.y, 0, 0)
            .Add<GuildDetailView>(guild);
    }

private:
    const GuildDetail guild;
};

}  // namespace

// Loads a guild. GuildService loads the player's own one, because it updates all screens at once.
static Task<Response<GuildDetail>> LoadGuild(App& app, int guildId) {
    const LoadingOverlay waits(app);
    const std::optional<Guild>& ownGuild = app.Get<Data>().me->guild.Get();
    if (ownGuild && ownGuild->id == guildId) {
        const bool hasResponse = co_await app.Get<GuildService>().RefreshMyGuildAsync();
        Response<GuildDetail> response{RequestStatus::Ok};
        response.data = app.Get<Data>().account.Get().myGuild.value_or(GuildDetail{});
        if (response.data.guild.id == guildId && !response.data.members.empty()) co_return response;
        if (!hasResponse) co_return {};  // a second request would probably fail, too
    }
    co_return co_await app.Get<Api>().Call<GuildDetailGetRequest>(guildId, false);
}

static Task<> OpenGuildPage(App& app, int guildId) {
    const Response<GuildDetail> response = co_await LoadGuild(app, guildId);
    if (!IsFinalResponse(response)) co_return ToastPlayer(app, noNetworkText);
    if (guildId < 1 || response.data.guild.id != guildId)
        co_return ToastPlayer(app, "公会不见了……");
    Open<GuildDetailScreen>(app, "VCGuildDetail", response.data).Show();
}

void ShowGuild(App& app, int guildId) { RunInScene(app, OpenGuildPage(app, guildId)); }
