#include "game/home/view/HomeGuildButton.h"

#include "engine/core/WallClock.h"
#include "engine/screen/Window.h"
#include "game/account/Account.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"
#include "game/guild/view/OpenGuildScreens.h"
#include "game/ui/view/OneClick.h"

HomeGuildButton::HomeGuildButton(Object& object)
    : Component(object), service(app.Get<GuildService>()) {
    OnTap(GetOrAddRect(object), [this] { app.loop.Run(*this, OpenGuild()); });
}

void HomeGuildButton::Start() {
    service.newApplyCount.Set(app.Get<GPlayerPrefs>().unreadGuildApplicationCount.Get());
    const auto markDirty = [this](const auto&) { mustUpdateButtonColors = true; };
    service.newApplyCount.Watch(*this, markDirty);
    service.unreadAttackCount.Watch(*this, markDirty);
    app.Get<Data>().account.Watch(*this, markDirty);
    // When the player has created or joined a guild, the account only contains short data about it.
    // Its details, such as the members, have to be loaded.
    app.Get<Data>().me->guild.Watch(*this, [this, knownId = -1](const auto& guild) mutable {
        const int id = guild ? guild->id : 0;
        const int before = std::exchange(knownId, id);
        if (before != id) (void)service.RefreshMyGuildAsync(before == -1);
    });
    app.Get<Window>().isPaused.Watch(*this, [this, wasPaused = false](bool isPaused) mutable {
        if (std::exchange(wasPaused, isPaused)) app.Get<Account>().RequestReload();
        if (!isPaused) service.ReloadUnreadCounts();
    });
}

void HomeGuildButton::LateUpdate() {
    if (std::exchange(mustUpdateButtonColors, false)) UpdateGuildButtonColors();
}

void HomeGuildButton::UpdateGuildButtonColors() {
    const bool needsAttention = service.CountGuildNews(app.Get<WallClock>().Now()) > 0;
    object.Find<UiButton>()->SetTypeButton(needsAttention ? ButtonType::Red : ButtonType::White);
    Label& text = *object.Child("text")->Find<Label>();
    text.style.color = needsAttention ? UiKit::white : UiKit::black;
    text.outlineWidth = needsAttention ? app.Get<UiKit>().Dp(UiButton::outlineWidth) : 0;
    text.outlineColor = UiButton::OutlineColor(ButtonType::Red);
}

Task<> HomeGuildButton::OpenGuild() {
    co_await WithLoadingOverlay(app, service.RefreshMyGuildAsync());
    const std::optional<GuildDetail>& myGuild = app.Get<Data>().account.Get().myGuild;
    const bool isLoaded = myGuild && (myGuild->guild.id == 0 || !myGuild->members.empty());
    if (!isLoaded) co_return ToastPlayer(app, noNetworkText);
    ::OpenGuild(app);
}
