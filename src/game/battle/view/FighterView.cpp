#include "game/battle/view/FighterView.h"

#include "engine/core/Easing.h"
#include "engine/screen/sound/Audio.h"
#include "engine/screen/stage/RunningEffect.h"
#include "game/combat/view/DressedFigure.h"
#include "game/combat/view/FootStep.h"
#include "game/levels/view/CameraManager.h"
#include "game/session/BattleScene.h"
#include "game/session/PlayerNetwork.h"
#include "game/session/TransferNet.h"

static constexpr glm::vec4 golden(1, 0.8f, 0.3f, 0.75f);  // who stands ready in the door

void FighterView::Start() {
    if (object.tag == "Player") return ShowPlayer();
    object.Add<Figure>(app.Get<Models>().Get(Models::Character, object.name));
}

void FighterView::ShowPlayer() {
    PlayerNetwork& player = *object.Find<PlayerNetwork>();
    size = player.transform.scale.x;
    DressedFigure& dressed = object.Add<DressedFigure>();
    dressed.Dress(*player.player.userData);
    object.Add<FootStep>();
    player.transferNet.isGolden.Watch(*this, [&dressed](bool isGolden) {
        dressed.figure.flash = isGolden ? golden : glm::vec4(0);
    });
    // The owner's word moves all players.
    if (player.net.IsOwned()) {
        player.transferNet.leaves.Listen(*this, [this] {
            for (PlayerNetwork* each : app.Get<BattleScene>().listPlayer)
                each->object.Find<FighterView>()->Leave();
        });
        player.transferNet.arrives.Listen(*this, [this] {
            for (PlayerNetwork* each : app.Get<BattleScene>().listPlayer)
                each->object.Find<FighterView>()->Arrive();
        });
    }

    auto& camera = app.Get<CameraManager>();
    (player.net.IsOwned() ? camera.me : camera.companion) = player.player;
    camera.LookAtPlayer();
    if (player.net.IsOwned()) {
        camera.DirectFollow();
        camera.CameraOn(true);
    }
    Arrive();
}

void FighterView::Scale(float from, float to, double seconds) {
    Transform& transform = *object.Find<Transform>();
    Change<float>(app.loop, *this, from * size, to * size, seconds,
                  [&transform](float now) { transform.scale = glm::vec3(now); });
}

void FighterView::Leave() {
    PlayEffect(app.Get<BattleScene>().object, "Transfer",
               object.Find<Transform>()->WorldPosition());
    app.Get<Audio>().PlayShort("light6", AssetGroups::UIType::BATTLE);
    Scale(1, 0, 0.2);
}

void FighterView::Arrive() {
    PlayEffect(app.Get<BattleScene>().object, "TransferEnd",
               object.Find<Transform>()->WorldPosition());
    Scale(0, 1, 0.4);
}
