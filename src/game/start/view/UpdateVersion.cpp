#include "game/start/view/UpdateVersion.h"

#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OpenLink.h"
#include "game/ui/view/RunInScene.h"

static Task<> DownloadAndroidAPK(App& app) {
    auto& api = app.Get<Api>();
    const Response<BasicClass> address = co_await api.Call<DownloadRequest>();
    OpenLink(app, address && !address.data.content.empty() ? address.data.content : api.host);
}

void UpdateVersion(App& app) {
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringTitle = "发现新版本";
    alert.stringContent = "现在可以升级了！";
    alert.stringButton = "打开新版本";
    alert.stringImage = "500";
    alert.dismissWhenClickAlert = false;
    alert.OnClick = [&app] { RunInScene(app, DownloadAndroidAPK(app)); };
}
