#include "game/guild/war/view/ShowGuild.h"

#include "game/account/Api.h"
#include "game/data/Guild.h"
#include "game/kit/view/Alert.h"

static Task<> Load(App& app, std::int32_t guild) {
    std::optional<PlayerWaits> veil(app);
    Task<Outcome<GuildDetail>> asking = app.Get<Api>().GuildDetailGetAsync(guild, false);
    const Outcome<GuildDetail> detail = co_await asking;
    veil.reset();
    if (!detail) co_return ToastPlayer(app, "公会不见了……");
}

void ShowGuild(App& app, std::int32_t guild) { app.loop.Run(app, Load(app, guild)); }
