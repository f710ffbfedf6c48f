#include "game/start/view/AccountServices.h"

#include "engine/core/Archive.h"
#include "engine/core/Settings.h"
#include "engine/core/WallClock.h"
#include "game/account/Account.h"
#include "game/guild/GuildService.h"
#include "game/guild/war/GuildWarService.h"
#include "game/photos/Cos.h"
#include "game/photos/RemoteImageLoader.h"
#include "game/ranks/PvpService.h"
#include "game/ranks/SeasonalRankService.h"
#include "game/store/PayService.h"
#include "game/store/view/Purchases.h"
#include "game/ui/view/NetImage.h"

static std::string GetImageHost(const Settings& settings, const std::string& server) {
    if (!settings.Has("MiniCDN")) return server;
    std::string imageHost = settings.GetUrl("MiniCDN");
    if (server.starts_with("https://") && !imageHost.starts_with("https://"))
        throw ContentError("MiniCDN must be an https address, because the game server has one");
    return imageHost;
}

void AddAccountServices(App& app, std::string serverAddress, const std::filesystem::path& folder) {
    const Settings& settings = app.Get<Settings>();
    if (serverAddress.empty()) serverAddress = settings.GetUrl("HostMain");
    app.Provide<WallClock>();
    app.Provide<Web>(app, settings);
    app.Provide<Api>(app, serverAddress);
    app.Provide<Account>(app);
    app.Provide<SeasonalRankService>(app);
    ShowPurchaseAlerts(app.Provide<PayService>(app));
    app.Provide<GuildService>(app);
    app.Provide<GuildWarService>(app);
    app.Provide<PvpService>(app);
    app.Provide<Cos>(app, GetImageHost(settings, serverAddress));
    app.Provide<RemoteImageLoader>(app, folder / "imageCache", DecodePhoto);
}
