#include "game/guild/view/GuildParts.h"

#include "engine/core/WorldTime.h"
#include "game/data/GuildRules.h"
#include "game/guild/GuildService.h"
#include "game/kit/view/PlayerName.h"

void ShowGuildName(Label& label, const Guild& guild) {
    ShowPlayerName(label, guild.name,
                   IsMonthlyCardAvailable(guild, label.app.Get<WorldTime>().Now()));
}

void CloseOutsideGuild(Screen& page) {
    auto& service = page.app.Get<GuildService>();
    service.myGuild.Watch(page, [&page, guild = service.MyGuildId()](const auto& mine) {
        if (!mine || mine->guild.id == guild || page.State() == VCState::HIDING) return;
        ToastPlayer(page.app, "你不在这个公会里……");
        page.HideAnim();
    });
}

Label& AddCardTitle(Rect& card, const std::string& text) {
    return card.AddChild("title")
        .Place(25, 3, 4, 3)
        .Add<Label>(text, card.app.Get<UiKit>().Font(15, UiKit::title, Align::Left, true));
}
