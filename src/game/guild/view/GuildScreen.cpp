#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"
#include "game/guild/GuildService.h"
#include "game/guild/view/GuildDetailScreen.h"
#include "game/guild/view/GuildDetailView.h"
#include "game/guild/view/GuildsListView.h"
#include "game/guild/view/OpenGuildScreens.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"

namespace {

class GuildScreen : public Screen {
public:
    explicit GuildScreen(Object& object) : Screen(object) { showMore = true; }
    void Start() override;

private:
    void AddCreateButton();
    Task<> LoadMyGuild();
    void ShowMyGuildOrGuildList(const std::optional<GuildDetail>& myGuild);
    Rect& AddContent(const char* name);  // replaces the shown guild or list of guilds

    Rect* createButton = nullptr;
    GuildBar* guildBar = nullptr;
    WeakRef<Rect> content{};
    std::optional<int> shownGuildId;  // the guild that is shown; 0: the list of guilds
};

void GuildScreen::Start() {
    Screen::Start();
    AddCreateButton();
    guildBar = &navigationBar.Add<GuildBar>();
    onMore.Listen(*this, [this] {
        PlaySFX(app, "tap");
        shownGuildId == 0 ? SearchGuild(app) : guildBar->ShowGuildMenu();
    });
    app.Get<Data>().account.Watch(
        *this, &MyAccount::myGuild,
        [this](const std::optional<GuildDetail>& myGuild) { ShowMyGuildOrGuildList(myGuild); });
}

void GuildScreen::AddCreateButton() {
    createButton = &navigationBar.AddChild("found").Place(20, 5, 0, 1);
    createButton->setXLeft((ui.screenWidth - ui.Dp(20)) / 2);
    ui.Button(*createButton,
              "创建公会  <size=90%><sprite name=\"moon\">" + std::to_string(guildPriceMoon));
    OnTap(*createButton, [this] { StartGuildCreation(app); });
    // When the player creates or joins a guild, its id is known before its details are loaded.
    app.Get<Data>().me->guild.Watch(*this, [this](const auto&) {
        const bool hasNoGuild = app.Get<GuildService>().MyGuildId() == 0;
        createButton->SetVisible(hasNoGuild);
        if (!hasNoGuild && shownGuildId == 0) app.loop.Run(*this, LoadMyGuild());
    });
}

Task<> GuildScreen::LoadMyGuild() {
    co_await WithLoadingOverlay(app, app.Get<GuildService>().RefreshMyGuildAsync());
}

Rect& GuildScreen::AddContent(const char* name) {
    if (content) content->object.Destroy();
    Rect& newContent = holder.AddChild(name);
    newContent.setTransform(ui.screenWidthPad(), holder.size.y, 0, 0);
    content = newContent;
    return newContent;
}

void GuildScreen::ShowMyGuildOrGuildList(const std::optional<GuildDetail>& myGuild) {
    const Guild guild = myGuild ? myGuild->guild : Guild{};
    guildBar->Show(guild);
    if (std::exchange(shownGuildId, guild.id) == guild.id) return;
    more.object.Child("image")->Find<Image>()->picture = guild.id == 0 ? "search" : "more";
    if (guild.id == 0)
        AddContent("guildListContent").Add<GuildsListView>();
    else
        AddContent("guildDetailContent").Add<GuildDetailView>(*myGuild);
}

}  // namespace

void OpenGuild(App& app) { Open<GuildScreen>(app, "VCGuild").Show(); }
