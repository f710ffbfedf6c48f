#include "game/battle/fighters/view/EmoteView.h"

#include "engine/anim/Animator.h"
#include "engine/anim/StateMachine.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/ToyNet.h"
#include "game/battle/fighters/view/Dust.h"
#include "game/battle/fighters/view/HeartView.h"
#include "game/battle/fighters/view/PlaymateView.h"
#include "game/battle/fighters/view/ToyView.h"
#include "game/battle/rooms/Level.h"
#include "game/data/NPCs.h"

static constexpr auto battleSounds = AssetGroups::UIType::BATTLE;

EmoteView::EmoteView(Object& object)
    : Component(object),
      player(*object.Find<Player>()),
      dressedFigure(*object.Find<DressedFigure>()) {
    player.emote.type.Watch(*this, [this](EmoteType type) { Show(type); });
    player.toyNet.toy.Watch(*this, [this](ToyType newToy) { UpdateToy(newToy); });
    player.toyNet.notePlayed.Listen(*this, [this](std::int32_t key) {
        if (toy) toy->PlayNote(key);
    });
    object.Find<Animator>()->clipEventFired.Listen(
        *this, [this](const ClipEvent& event) { OnClipEvent(event); });
}

void EmoteView::Show(EmoteType type) {
    dressedFigure.SetEyes(type == EmoteType::CHEER ? "EyeCheer"
                          : type == EmoteType::CRY ? "EyeCry"
                                                   : "");
    if (tears) tears->Stop();
    tears = type == EmoteType::CRY ? PlayEffect(object, "Tears", {}) : nullptr;
    if (type == EmoteType::FLOWER) EnableFlowerTrails();
    if (type == EmoteType::CORGI) PlayWithAnimal(NPCData::Corgi);
    if (type == EmoteType::CATCLOUD) PlayWithAnimal(NPCData::CatCloud);
}

void EmoteView::PlayWithAnimal(std::int32_t animalId) {
    Object* animal = player.fighters.level->FindNPC(animalId);
    if (animal && !animal->Child("playmate"))  // the animal reacts to only one player at a time
        animal->AddChild("playmate").Add<PlaymateView>(*animal, player);
}

// From now on, flowers grow where players walk.
void EmoteView::EnableFlowerTrails() {
    for (const Player* each : player.fighters.listPlayer)
        if (auto* dust = each->object.Find<Dust>()) dust->effectName = "StepFlower";
    player.fighters.toastRequested.Emit("大家都获得了小花的祝福！");
}

void EmoteView::OnClipEvent(const ClipEvent& event) {
    // The gesture is over, but its clip still fades out.
    if (player.emote.type.Get() == EmoteType::NONE) return;
    if (event.handler == "Cheer") {
        PlayEffect(object, "Cheer", {});
        app.Get<Audio>().PlayShort("light10", battleSounds);
    } else if (event.handler == "Heart") {
        player.fighters.level->object.AddChild("Heart").Add<HeartView>(player);
    } else if (event.handler == "Flower") {
        ShowFlower();
    }
}

void EmoteView::ShowFlower() {
    static constexpr double growSeconds = 0.2, staySeconds = 0.8;
    RunningEffect* flower =
        PlayEffect(dressedFigure.figure.GetBoneSocket("R_WepPos"), "FlowerGift", {});
    if (!flower) return;
    app.loop.StartTween(*flower, staySeconds + 2 * growSeconds, [flower](double progress) {
        const double age = progress * (staySeconds + 2 * growSeconds),
                     remaining = staySeconds + 2 * growSeconds - age;
        const double size = std::min({age / growSeconds, remaining / growSeconds, 1.0});
        flower->effectState.scale = static_cast<float>(size * size);
        if (progress == 1) flower->object.Destroy();
    });
}

void EmoteView::UpdateToy(ToyType newToy) {
    if (toy) toy->Hide();
    toy = {};
    if (newToy != ToyType::NONE)
        toy = player.fighters.level->object.AddChild("toy").Add<ToyView>(player.transform, newToy);
}
