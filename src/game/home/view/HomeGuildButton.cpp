#include "game/home/view/HomeGuildButton.h"

#include "engine/core/WallClock.h"
#include "engine/screen/Window.h"
#include "game/account/Account.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/GPlayerPrefs.h"
#include "game/guild/view/Pages.h"
#include "game/ui/view/OneClick.h"

HomeGuildButton::HomeGuildButton(Object& object)
    : Component(object), service(app.Get<GuildService>()) {
    OnTap(GetOrAddRect(object), [this] { app.loop.Run(*this, OpenGuild()); });
}

void HomeGuildButton::Start() {
    service.newApplyCount.Set(app.Get<GPlayerPrefs>().newGuildApplyCount.Get());
    const auto changed = [this](const auto&) { isDirty = true; };
    service.newApplyCount.Watch(*this, changed);
    service.pkUnreadCount.Watch(*this, changed);
    app.Get<Data>().account.Watch(*this, changed);
    // When players found, join or leave a guild, the account only changes their `guild`. The
    // details of the new guild have to be loaded.
    app.Get<Data>().me->guild.Watch(*this, [this, known = -1](const auto& guild) mutable {
        const int id = guild ? guild->id : 0;
        const int before = std::exchange(known, id);
        if (before != id) (void)service.RefreshMyGuildAsync(before == -1);
    });
    app.Get<Window>().paused.Watch(*this, [this, hasSlept = false](bool isPaused) mutable {
        if (std::exchange(hasSlept, isPaused)) app.Get<Account>().RequestReload();
        if (!isPaused) service.RefreshUnread();
    });
}

void HomeGuildButton::LateUpdate() {
    if (std::exchange(isDirty, false)) Paint();
}

void HomeGuildButton::Paint() {
    const bool hasNews = service.CountPending(app.Get<WallClock>().Now()) > 0;
    object.Find<UiButton>()->SetTypeButton(hasNews ? ButtonType::Red : ButtonType::White);
    Label& text = *object.Child("text")->Find<Label>();
    text.style.color = hasNews ? UiKit::white : UiKit::black;
    text.outline = hasNews ? app.Get<UiKit>().Dp(UiButton::outlineWidth) : 0;
    text.outlineColor = UiButton::OutlineColor(ButtonType::Red);
}

Task<> HomeGuildButton::OpenGuild() {
    co_await WithLoadingOverlay(app, service.RefreshMyGuildAsync());
    const std::optional<GuildDetail>& mine = app.Get<Data>().account.Get().myGuild;
    const bool isKnown = mine && (mine->guild.id == 0 || !mine->members.empty());
    if (!isKnown) co_return ToastPlayer(app, noNetwork);
    ::OpenGuild(app);
}
