#include "game/battle/run/view/BattleView.h"

#include "engine/screen/sound/Audio.h"
#include "engine/screen/stage/Figure.h"
#include "engine/screen/stage/PictureRate.h"
#include "engine/screen/stage/RunningEffect.h"
#include "game/account/PlayerScreen.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/view/BlowView.h"
#include "game/battle/fighters/view/FighterView.h"
#include "game/battle/fighters/view/ShotView.h"
#include "game/battle/rooms/DropLoot.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/rooms/view/BattleMusic.h"
#include "game/battle/rooms/view/DialogueDriver.h"
#include "game/battle/rooms/view/DoorView.h"
#include "game/battle/rooms/view/Mantas.h"
#include "game/battle/rooms/view/PersonView.h"
#include "game/battle/rooms/view/RoomView.h"
#include "game/battle/rooms/view/TrapView.h"
#include "game/battle/rooms/view/Waterfall.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleNetBridge.h"
#include "game/battle/run/BattleNetClient.h"
#include "game/battle/run/RunEnding.h"
#include "game/battle/run/TransferNet.h"
#include "game/battle/run/stories/view/Story1View.h"
#include "game/battle/run/view/BattleStatus.h"
#include "game/battle/run/view/Joystick.h"
#include "game/battle/run/view/Result.h"
#include "game/battle/run/view/RoomVeil.h"
#include "game/battle/snowballs/view/SnowballsView.h"
#include "game/battle/treasures/view/TreasureChoice.h"
#include "game/data/Data.h"
#include "game/kit/Scenes.h"
#include "game/kit/view/Loading.h"
#include "game/kit/view/Screen.h"
#include "game/match/InviteService.h"
#include "game/match/Launch.h"
#include "game/phone/Mini.h"
#include "game/ranks/view/FightReport.h"
#include "game/start/view/LoadScene.h"

static CameraManager& AddStage(Object& scene) {
    scene.app.ProvideIn<Stage>(scene);
    // Where nobody looks, a slow machine takes its time, and its pictures are to be the same ones.
    if (!scene.app.Get<Window>().offscreen) scene.Add<PictureRate>();
    return scene.app.ProvideIn<CameraManager>(scene);
}

BattleView::BattleView(Object& scene)
    : Component(scene),
      camera(AddStage(scene)),
      canvas(scene.AddChild("canvas").Add<Rect>()),
      battle(BattleScene::Open(scene, AccessToBattle(app),
                               [](Object& fighter) { fighter.Add<FighterView>(); })),
      story(scene.Add<RunStory>()) {
    ReadEffectModels(app);
    app.Get<BattleNetClient>().isReading = !LoadScene::HasBeenRead(app);
    app.Get<Data>().safeQuitFlag = false;
    app.Get<UiKit>().SetCanvas(canvas);
    app.ProvideIn<FighterLabels>(canvas.AddChild("labels").object);
    app.ProvideIn<RoomVeil>(canvas.AddChild("veil").object);
    auto& joystick = canvas.AddChild("joystick").Add<Joystick>();
    joystick.onKey.Listen(*this, [this](glm::vec3 stick) { Walk(stick); });
    canvas.AddChild("BattleStatus").Add<BattleStatus>();
    const auto& ui = app.Get<UiKit>();
    Rect& bubbles = canvas.AddChild("bubbles");  // of what players say, to be read over all buttons
    bubbles.setTransform(ui.screenWidth, ui.screenHeight, 0, 0).takesTouch = false;
    auto& dialogue = canvas.AddChild("dialogue").Add<DialogueDriver>();
    joystick.tappedAbove.Listen(dialogue, [&dialogue] { dialogue.Next(); });
    canvas.AddChild("treasures").Add<TreasureChoice>();
    if (auto* chapter = scene.Find<Story1>())
        canvas.AddChild("Story").Add<Story1View>(*chapter, dialogue);
    if (app.Get<BattleData>().Kind().isSnowballs) canvas.AddChild("snowballs").Add<SnowballsView>();
    scene.Add<BlowView>();
    ReportFight(scene);
    ShowRoom();
    camera.CameraOn(false);  // until there is a player to follow
}

void BattleView::Start() {
    battle.passBuilt.Listen(*this, [this] { ShowRoom(); });
    battle.told.Listen(*this, [this](const std::string& words) { ToastPlayer(app, words); });
    battle.fighters.dropped.Listen(*this, [this](Object& coin) { ShowCoin(coin); });
    battle.fighters.shot.Listen(*this, ShowShot);
    battle.ending.result.Listen(*this, [this] { canvas.AddChild("Result").Add<Result>(story); });
    auto& screens = app.Get<Screens>();
    screens.vcState.Listen(*this, [this, &screens](VCState state) {
        if (state != VCState::DESTROYED) app.Get<Stage>().isOn = !screens.CoverScene();
    });

    auto& client = app.Get<BattleNetClient>();
    client.quit.Listen(*this, [this] { GoHome(); });
    client.companionLeft.Listen(*this, [this] {
        if (auto* invites = app.Find<InviteService>()) invites->OnCompanionQuit();
    });
    PlayForBattleScene(app);
    app.loop.Run(*this, Uncover());
    app.loop.Run(*this, LeaveIfNobodyComes());
}

// Who comes along is shown until there is something to play.
Task<> BattleView::Uncover() {
    co_await Until(app.loop,
                   [this] { return battle.fighters.Me() && LoadScene::HasBeenRead(app); });
    LoadScene::FadeCanvas(app);
    if (std::exchange(app.Get<BattleNetClient>().isReading, false))
        battle.fighters.Me()->transferNet.MeReady();
}

// The friend has left the team, and was never here.
Task<> BattleView::LeaveIfNobodyComes() {
    co_await Until(app.loop, [this] {
        const auto* invites = app.Find<InviteService>();
        const auto* bridge = app.Get<NetSession>().Find<BattleNetBridge>(1);
        return invites && invites->HasFriendLeft() && bridge && battle.fighters.Me() &&
               bridge->notice.Get().waiting == Waiting::Friend && LoadScene::HasBeenRead(app);
    });
    app.Get<BattleNetClient>().ForceQuit();
}

void BattleView::OnDestroy() { app.Get<MatchData>().infoStory = {}; }

void BattleView::ShowRoom() {
    // The first room there is seen from farther off.
    if (battle.data.IsMap(3) && battle.builtPass == 1) camera.SetOffset();
    Object& room = battle.fighters.level->object.AddChild("room");
    room.Add<Transform>();
    room.Add<RoomView>(battle.fighters.level->site);
    if (battle.data.IsMap(5)) room.Add<Mantas>(battle.fighters.level->site);
    for (Object* person : battle.fighters.level->listNPC) ShowPerson(*person);
    if (battle.fighters.level->FindNPC(Person::Altar)) app.Get<Mini>().WelcomeBattleToMain();
    if (Object* water = battle.fighters.level->FindNPC(Person::Waterfall)) water->Add<Waterfall>();
    for (Trap* trap : battle.fighters.level->listTrap) trap->object.Add<TrapView>();
    if (battle.fighters.level->door) battle.fighters.level->door->object.Add<DoorView>();
    PlayForRoom(app);
}

void BattleView::ShowCoin(Object& coin) {
    coin.Add<Figure>(app.Get<Models>().Get(Models::Effect, "Coin")).kind = Body::Prop;
    PlayEffect(coin, "DropLoot", {});
    coin.Find<DropLoot>()->arrived.Listen(
        *this, [this] { app.Get<Audio>().PlayShort("coin", AssetGroups::UIType::BATTLE); });
}

void BattleView::Walk(glm::vec3 stick) {
    Player* me = battle.fighters.Me();
    if (me && !battle.fighters.isLed) me->SkillMoveOrAttack(stick);
}

// What the player sees of the link. The question's button counts the seconds.
void BattleView::Update() {
    auto& client = app.Get<BattleNetClient>();
    if (std::exchange(isVeiled, client.IsVeiled()) != client.IsVeiled())
        isVeiled ? ShowLoading(LoadScene::Front(app), "重连中") : HideLoading(app);
    const std::optional<BattleAlert> asked = client.Alert();
    if (asked && alert && alert->stringContent == asked->text)
        return alert->UpdateButtonText(asked->button);
    if (alert) alert->object.Destroy();
    if (!asked) return;
    alert = LoadScene::Front(app).AddChild("Alert").Add<Alert>();
    alert->stringContent = asked->text;
    alert->stringButton = asked->button;
    alert->OnClick = [this, &client] {
        alert = {};  // it closes by itself
        client.PressAlert();
    };
}

void BattleView::GoHome() {
    app.Get<Audio>().Hide(battle.object);  // the fanfare
    app.Get<Scenes>().GoScene(LoadType::MAIN);
}
