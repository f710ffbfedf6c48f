#include "game/guild/view/GuildParts.h"

#include "engine/core/WallClock.h"
#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/GuildRules.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/guild/GuildService.h"
#include "game/ui/view/PlayerName.h"

void ShowGuildName(Label& label, const Guild& guild) {
    ShowPlayerName(label, guild.name,
                   IsMonthlyCardAvailable(guild, label.app.Get<WallClock>().Now()));
}

void CloseOnGuildExit(Screen& page) {
    auto& account = page.app.Get<Data>().account;
    account.Watch(page, &MyAccount::myGuild, [&page, guildId = 0](const auto& myGuild) mutable {
        if (!myGuild || page.State() == VCState::HIDING) return;
        // The page can open before the guild's details are loaded. Until then, the id is 0.
        if (guildId == 0) guildId = myGuild->guild.id;
        if (myGuild->guild.id == guildId) return;
        ToastPlayer(page.app, "你不在这个公会里……");
        page.HideAnim();
    });
}

Label& AddCardTitle(Rect& card, const std::string& text) {
    return card.AddChild("title")
        .Place(25, 3, 4, 3)
        .Add<Label>(text, card.app.Get<UiKit>().Font(15, UiKit::title, Align::Left, true));
}
