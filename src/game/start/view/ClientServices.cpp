#include "game/start/view/ClientServices.h"

#include "engine/core/AssetGroups.h"
#include "engine/core/Settings.h"
#include "engine/core/Share.h"
#include "engine/core/Storage.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/sound/Sound.h"
#include "game/account/view/AccountServices.h"
#include "game/data/Tables.h"
#include "game/kit/view/Kit.h"
#include "game/levels/view/StageServices.h"
#include "game/start/Scenes.h"
#include "game/start/view/IsleScene.h"
#include "game/start/view/LoadScene.h"

void ProvideClient(App& app, const ClientOptions& options) {
    app.Provide<Settings>();
    app.Provide<Storage>(options.data, app.log);
    app.Provide<Data>(ModeType::REMOTECLIENT);
    app.Provide<Tables>(ShareFolder(), app.log);
    ProvideAccount(app, options.server, options.data);

    app.Provide<Window>(app, options.window);
    auto& assets = app.Provide<AssetGroups>(ShareFolder() / "AssetBundles", false, app.log);
    assets.InitDependenceTextureAndFont();
    app.Provide<Canvas>(app);
    ProvideKit(app);
    ProvideSound(app);
    ProvideStage(app);

    Scenes& scenes = app.Provide<Scenes>(app);
    scenes.Register("LoadScene", [](Object& scene) { scene.Add<LoadScene>(); });
    for (const char* name : {"LoginScene", "MainScene", "WelcomeScene"})
        scenes.Register(name, [](Object& scene) { scene.Add<IsleScene>(); });
    scenes.Load("LoadScene");
}
