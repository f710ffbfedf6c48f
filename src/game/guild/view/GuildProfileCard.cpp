#include "game/guild/view/GuildProfileCard.h"

#include "game/guild/view/GuildDetailScreen.h"
#include "game/guild/view/GuildParts.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"

GuildProfileCard::GuildProfileCard(Object& object)
    : Component(object),
      icon(GetOrAddRect(object).AddChild("icon").Place(4.5f, 4.5f, 4, 7).Add<Image>()),
      guildName(GetOrAddRect(object).AddChild("guildName").Place(26, 3, 10, 7.75f).Add<Label>()) {
    icon.cornerRadius = icon.rect.size.x / 4;
    guildName.style = app.Get<UiKit>().Font(15);
    GetOrAddRect(object).AddChild("arrow").Place(4, 4, 37, 7.25f).Add<Image>("arrow");
    OnTap(GetOrAddRect(object), [this] { ShowGuild(app, guildId); });
}

void GuildProfileCard::SetGuild(const Guild& guild) {
    guildId = guild.id;
    LoadUrlAndInto(icon, guild.avatar, ImageType::s256Square);
    ShowGuildName(guildName, guild);
}
