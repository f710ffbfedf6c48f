#include "game/battle/fighters/view/FighterView.h"

#include "engine/core/Easing.h"
#include "engine/screen/sound/Audio.h"
#include "engine/screen/stage/Palette.h"
#include "game/battle/enemies/Enemy.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/view/DeathLook.h"
#include "game/battle/fighters/view/DressedFigure.h"
#include "game/battle/fighters/view/DressedPeople.h"
#include "game/battle/fighters/view/Dust.h"
#include "game/battle/fighters/view/FootStep.h"
#include "game/battle/rooms/view/CameraManager.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/TransferNet.h"
#include "game/battle/run/view/RoomVeil.h"
#include "game/data/EnemyKinds.h"

static constexpr glm::vec4 golden(1, 0.8f, 0.3f, 0.75f);  // who stands ready in the door
static constexpr double fallSeconds = 1;
static constexpr float bladeHeight = 0.7f, bladeHeightRiding = 1.8f;

void FighterView::Start() {
    size = object.Find<Transform>()->scale.x;
    auto* player = object.Find<Player>();
    if (player)
        ShowPlayer(*player);
    else
        ShowEnemy();
    object.Add<DeathLook>();
    object.Find<Character>()->hpState.Watch(
        *this, [this](const HPNetworkData& now) { ShowHealth(now.hp); });
}

// Bosses are seen from farther off.
void FighterView::ShowEnemy() {
    const Enemy& enemy = *object.Find<Enemy>();
    const StructUser* recorded = app.Get<BattleData>().GetPlayerBoss();
    if (enemy.enemyID == playerBoss && recorded)
        object.Add<DressedFigure>(Models::Character, object.name).Dress(*recorded);
    else if (!DressByName(object))
        object.Add<Figure>(app.Get<Models>().Get(Models::Character, object.name));
    if (!enemy.isBoss) return;
    const float height = enemy.enemyID == 135 ? 60 : enemy.enemyID == playerBoss ? 55 : 50;
    app.Get<CameraManager>().SetOffsetAnimated(height, 0.5);
}

void FighterView::ShowPlayer(Player& player) {
    DressedFigure& dressed = object.Add<DressedFigure>();
    if (!dressed.Dress(*player.userData)) {  // it wears what this version lacks
        app.Get<BattleScene>().told.Emit("游戏版本太低啦，快去升级！");
        StructUser plain;
        plain.avatar = {1, 1, 1, 1, 1};
        dressed.Dress(plain);
    }
    dressed.figure.showsThrough = true;
    player.anim.draws.Listen(*this, [&dressed](AttackType type) { dressed.weapons.ShowFor(type); });
    player.anim.sheathes.Listen(*this,
                                [&dressed] { dressed.weapons.Show(WeaponShowType::ONLYBACK); });
    object.Add<FootStep>();
    object.Add<Dust>();
    AddSlash(player);
    player.mount.Watch(*this, [this](MountType type) { Ride(type); });
    player.transferNet.isGolden.Watch(*this, [&dressed](bool isGolden) {
        dressed.figure.flash = isGolden ? golden : glm::vec4(0);
    });
    if (player.net.IsOwned()) {
        WatchTransfers(player);
        app.Get<RoomVeil>().Open();  // it is closed if the link was lost on the way
    }
    FollowByCamera(player);
    Arrive();
}

// In the colour of the weapon. The clips of attacks say when.
void FighterView::AddSlash(const Player& player) {
    const auto worn = WornBy(*player.userData, app.Get<Tables>());
    const LookMeta* weapon =
        worn ? app.Get<Tables>().GetLook(worn->weapon, ItemType::WEAPON) : nullptr;
    if (!weapon) return;
    Object& trail = object.AddChild("Slash");
    trail.Add<Transform>(glm::vec3(0, bladeHeight, 0));
    slash = trail.Add<Slash>(FromHex(weapon->slashColor));
    object.Find<Animator>()->called.Listen(*this, [this, &player](const ClipEvent& event) {
        if (event.handler != "ShowWeaponSlash" && event.handler != "DevilShowWeaponSlash") return;
        if (object.Find<DressedFigure>()->weapons.ShowsNothung()) return;
        const Attribute::Final& final = player.attribute.final;
        slash->Show(std::atoi(event.argument.c_str()), final.attackRange, final.attackSpeed);
    });
}

void FighterView::Ride(MountType type) {
    if (mount) mount->object.Destroy();
    mount = {};
    if (type != MountType::None)
        mount = object.AddChild("mount").Add<Mount>(*object.Find<Player>(), type);
    if (slash)
        slash->object.Find<Transform>()->position.y = mount ? bladeHeightRiding : bladeHeight;
}

void FighterView::FollowByCamera(Player& player) {
    auto& camera = app.Get<CameraManager>();
    (player.net.IsOwned() ? camera.me : camera.companion) = player;
    camera.LookAtPlayer();
    if (!player.net.IsOwned()) return;
    camera.SetForFriendPKMode();
    camera.DirectFollow();
    camera.CameraOn(true);
}

// The owner's word moves all players. One sound is enough for both.
void FighterView::WatchTransfers(Player& player) {
    const auto all = [this](void (FighterView::*action)()) {
        for (Player* each : app.Get<BattleScene>().listPlayer)
            (each->object.Find<FighterView>()->*action)();
        app.Get<Audio>().PlayShort("light6", AssetGroups::UIType::BATTLE);
    };
    player.transferNet.leaves.Listen(*this, [this, all] {
        all(&FighterView::Leave);
        app.Get<RoomVeil>().Close();
    });
    player.transferNet.arrives.Listen(*this, [this, all] {
        all(&FighterView::Arrive);
        app.Get<RoomVeil>().Open();
    });
}

// Who comes back to a battle finds the fallen as they lie.
void FighterView::ShowHealth(int hp) {
    if (hp < 0 || isFallen == (hp == 0)) return;
    isFallen = hp == 0;
    auto& look = *object.Find<DeathLook>();
    isFallen ? look.Fall(app.Get<BattleScene>().readyToBattle) : look.Rise();
    if (object.tag == "Player")
        app.loop.Delay(*this, isFallen ? fallSeconds : 0,
                       [this] { app.Get<CameraManager>().LookAtPlayer(); });
}

void FighterView::Scale(float from, float to, double seconds) {
    Transform& transform = *object.Find<Transform>();
    Change<float>(app.loop, *this, from * size, to * size, seconds,
                  [&transform](float now) { transform.scale = glm::vec3(now); });
}

void FighterView::Leave() {
    PlayEffect(app.Get<BattleScene>().object, "Transfer",
               object.Find<Transform>()->WorldPosition());
    Scale(1, 0, 0.2);
}

void FighterView::Arrive() {
    PlayEffect(app.Get<BattleScene>().object, "TransferEnd",
               object.Find<Transform>()->WorldPosition());
    Scale(0, 1, 0.4);
}
