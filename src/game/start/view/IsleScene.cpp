#include "game/start/view/IsleScene.h"

#include "engine/screen/canvas/Canvas.h"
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
    app.Get<Canvas>().below.Listen(*this, [this](glm::ivec2 size) { isle.Draw(size); });
    StructUser traveller;
    DressTraveller(traveller);
    isle.player.Show(traveller);

    canvas.onDragStart = [this] {
        dragged = 0;
        isle.BeginDrag();
    };
    canvas.onDrag = [this](const TouchEvent& touch) {
        dragged += touch.moved.x;
        isle.Drag(dragged / canvas.OnScreen().Size().x);
    };
}

void IsleScene::Start() {
    LoadScene::DestroyCanvas(app);
    app.Get<Music>().Play(Music::Track::MAIN);
}
