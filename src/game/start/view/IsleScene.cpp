#include "game/start/view/IsleScene.h"

#include "engine/screen/sound/Music.h"
#include "game/data/Data.h"
#include "game/start/Sdks.h"
#include "game/start/view/LoadScene.h"

IsleScene::IsleScene(Object& scene)
    : Component(scene),
      isle(scene.AddChild("isle").Add<HomeIsle>()),
      canvas(scene.AddChild("canvas").Add<Rect>()) {
    app.Get<UiKit>().SetCanvas(canvas);
    isle.player.Show(*app.Get<Data>().me);
}

void IsleScene::Start() {
    LoadScene::DestroyCanvas(app);
    AwakeSDK(app);
    app.Get<PushClient>().HandOver();
    app.Get<Music>().Play(Music::Track::MAIN);
}
