#include "game/start/view/IsleScene.h"

#include "engine/screen/sound/Music.h"
#include "game/start/view/LoadScene.h"

static constexpr int moonSuit = 17;

static void DressTraveller(StructUser& user) {
    user.avatar = {.hair = 1, .hairColor = 1, .eye = 1, .eyeColor = 1, .skinColor = 2};
    for (ItemType type : {ItemType::HEAD, ItemType::TOP, ItemType::BOTTOM, ItemType::WEAPON})
        user.equipLook.Set(static_cast<int>(type), LookItem{.id = moonSuit, .typeItem = type});
}

IsleScene::IsleScene(Object& scene)
    : Component(scene),
      isle(scene.AddChild("isle").Add<HomeIsle>()),
      canvas(scene.AddChild("IsleScene").Add<Rect>()) {
    app.Get<UiKit>().SetCanvas(canvas);
    StructUser traveller;
    DressTraveller(traveller);
    isle.player.Show(traveller);
}

void IsleScene::Start() {
    LoadScene::DestroyCanvas(app);
    app.Get<Music>().Play(Music::Track::MAIN);
}
