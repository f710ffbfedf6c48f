#include "game/battle/snowballs/Snowballer.h"

#include <algorithm>

#include "game/battle/fighters/Attacks.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/ProjectileLauncher.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleNetManager.h"
#include "game/battle/run/BattleScene.h"

static constexpr float reach = 2;  // units; from this distance a player picks up an envelope
static constexpr double growSeconds = 0.3;  // an envelope can be picked up after this time
// units; position errors that the server accepts because of slow connections
static constexpr float leeway = 3;
static constexpr double betweenRockets = 0.1, betweenWhirlwinds = 0.5;
static constexpr float rocketAside = 30;  // degrees

Snowballer::Snowballer(Object& object, Player& player)
    : NetComponent(object),
      serverEnvelopes{NetVariable<Envelope>(*this), NetVariable<Envelope>(*this),
                      NetVariable<Envelope>(*this), NetVariable<Envelope>(*this)},
      player(player) {}

void Snowballer::OnSpawn() {
    abilitySequence =
        GetHongbaoAbilities(player.scene.netRandom.seedNet, player.slot == SlotType::P1);
    isCountedDown.Watch(*this, [this](bool hasBegun) {
        if (hasBegun) throwsFrom = app.loop.clock.time + countDownSeconds;
    });
    for (int i = 0; i < maxEnvelopes; ++i)
        serverEnvelopes[i].Watch(*this, [this, i](const Envelope& now) {
            spawnedAt[i] = app.loop.clock.time;
            localEnvelopes[i].Set(now);
        });
}

void Snowballer::Update() {
    if (net.IsOwnedLocally() && !player.IsDead() && app.loop.clock.EveryFifthFrame()) PickUp();
}

bool Snowballer::MayThrow() const { return throwsFrom && app.loop.clock.time >= *throwsFrom; }

// --- Envelopes

void Snowballer::Drop(glm::vec2 place) {
    for (NetVariable<Envelope>& envelope : serverEnvelopes)
        if (envelope.Get().number == 0) return envelope.Set({++dropped, place.x, place.y});
}

// Picks up one envelope, the latest first. If the server refuses, the envelope appears again.
void Snowballer::PickUp() {
    for (int i = maxEnvelopes - 1; i >= 0; --i) {
        const Envelope& envelope = localEnvelopes[i].Get();
        const glm::vec3 way =
            glm::vec3(envelope.x, 0, envelope.z) - player.transform.WorldPosition();
        if (envelope.number == 0 || !InDistance(way, reach)) continue;
        if (app.loop.clock.time < spawnedAt[i] + growSeconds) continue;
        const std::int32_t number = envelope.number;
        localEnvelopes[i].Set({});
        return PickUpServerRpc(number);
    }
}

void Snowballer::HandlePickUp(std::int32_t number) {
    for (NetVariable<Envelope>& envelope : serverEnvelopes) {
        const Envelope found = envelope.Get();
        if (number < 1 || found.number != number) continue;
        if (!player.positionHistory.WasWithin({found.x, 0, found.z}, reach + leeway))
            return envelope.Resend();
        envelope.Set({});
        return picked.Set(picked.Get() + 1);
    }
}

std::int32_t Snowballer::GetPickedCount() const {
    std::int32_t count = picked.Get();
    for (int i = 0; i < maxEnvelopes; ++i)
        count += localEnvelopes[i].Get().number != serverEnvelopes[i].Get().number;
    return count;
}

HongbaoType Snowballer::AbilityAt(std::int32_t number) const {
    if (number < 0 || abilitySequence.empty()) return HongbaoType::NONE;
    return abilitySequence[static_cast<std::size_t>(number) % abilitySequence.size()];
}

HongbaoType Snowballer::NextAbility() const {
    return used < GetPickedCount() ? AbilityAt(used) : HongbaoType::NONE;
}

AttackType Snowballer::GetNextAttackType() const {
    return NextAbility() == HongbaoType::RPG ? AttackType::RPG : AttackType::THROW;
}

// --- Throws

// Throws at the other player. If the player has picked up rockets while the arm was already moving,
// this throw is still a snowball; the rockets are used for the next one.
void Snowballer::ThrowClient(AttackType swing) {
    const Player* other = player.Companion();
    if (!other || other->IsDead()) return;
    const ProjectileLaunch start =
        player.shots.PrepareLaunches(ProjectileId::ArrowSnow, other->net.Id()).front();
    const glm::vec3 goal = other->transform.WorldPosition();
    Throw made{Throw::plain, start.x, start.z, start.yaw, goal.x, goal.z};
    const HongbaoType next = NextAbility();
    const bool isRocket = next == HongbaoType::RPG;
    if (next != HongbaoType::NONE && isRocket == (swing == AttackType::RPG)) made.ability = used;
    Perform(made);
    ThrowServerRpc(made);
}

void Snowballer::HandleThrow(Throw made) {
    const Player* other = player.Companion();
    const bool has =
        made.ability == Throw::plain || (made.ability >= used && made.ability < picked.Get());
    if (!has || !other || !MayThrow()) return;
    const glm::vec3 from(made.x, 0, made.z), goal(made.toX, 0, made.toZ);
    if (!InDistance(from - player.GetNetworkPosition(), leeway) ||
        !other->positionHistory.WasWithin(goal, leeway))
        return;
    const bool isRocket = AbilityAt(made.ability) == HongbaoType::RPG;
    if (!player.attacks.TryConsumeProjectile(isRocket ? ProjectileId::ArrowRPG
                                                      : ProjectileId::ArrowSnow))
        return;
    Perform(made);
    ThrowClientRpc(made);
}

void Snowballer::ShowThrow(Throw made) {
    if (!net.IsOwnedLocally()) Perform(made);
}

// Shows the throw and launches its projectiles. Runs on each peer.
void Snowballer::Perform(const Throw& made) {
    if (made.ability != Throw::plain) used = made.ability + 1;
    const HongbaoType ability = AbilityAt(made.ability);
    const glm::vec3 from(made.x, 0, made.z);
    thrown.Emit(ability);
    switch (ability) {
        case HongbaoType::CAT:
            return ThrowCat(from);
        case HongbaoType::FIREWORK:
            return LaunchFirework(from, {made.toX, 0, made.toZ});
        case HongbaoType::SNOWBALLBIG:
            return LaunchProjectile(ProjectileId::ArrowSnowBig, from, made.yaw);
        case HongbaoType::RPG:
            for (const int i : {0, 1, 2})
                app.loop.Delay(*this, i * betweenRockets, [=, this, yaw = made.yaw] {
                    const float aside = i == 0 ? 0 : i == 1 ? -rocketAside : rocketAside;
                    LaunchProjectile(ProjectileId::ArrowRPG, from, yaw + aside);
                });
            return;
        default:
            return LaunchProjectile(ProjectileId::ArrowSnow, from, made.yaw);
    }
}

void Snowballer::LaunchProjectile(ProjectileId id, glm::vec3 from, float yaw) {
    if (const Player* other = player.Companion())
        player.shots.LaunchProjectile({id, other->net.Id(), from.x, from.z, yaw});
}

void Snowballer::LaunchFirework(glm::vec3 from, glm::vec3 to) {
    Object& made = player.fighters.level->object.AddChild("firework");
    made.Add<Transform>(from);
    auto& firework = made.Add<Firework>(player, to);
    std::erase_if(fireworks, [](const auto& old) { return !old; });
    fireworks.push_back(firework);
    fireworkLaunched.Emit(firework);
}

// Throws a cat to the mirrored position on the other half of the field. Throws from near the middle
// are shorter.
void Snowballer::ThrowCat(glm::vec3 from) {
    constexpr float middle = -12, speed = 14;
    constexpr double shortest = 0.3;
    const float way = 2 * std::abs(middle - from.z);
    const CatThrow cat{
        from, {from.x, 0, 2 * middle - from.z}, std::max<double>(way / speed, shortest)};
    catThrown.Emit(cat);
    const double whirls = cat.flightSeconds + CatThrow::restSeconds;
    app.loop.Delay(*this, whirls, [this, from = cat.to] {
        const Player* other = player.Companion();
        if (!other) return;
        const float yaw = Position2Angle(from, other->transform.WorldPosition());
        for (const double later : {0.0, betweenWhirlwinds})
            app.loop.Delay(*this, later,
                           [=, this] { LaunchProjectile(ProjectileId::ArrowTornado, from, yaw); });
    });
}

// Returns whether the hit can be true. Both players must be alive, because the first death decides
// the fight.
bool Snowballer::IsPlausibleHit(const HitInfo& blow) {
    if (player.IsDead() || blow.defender.IsDead()) return false;
    if (blow.type != AttackType::FIREWORK) return player.shots.IsPlausibleHit(blow);
    return std::ranges::any_of(fireworks, [&](const WeakRef<Firework>& firework) {
        return firework && firework->IsPlausibleHit(blow.defender);
    });
}

// Ignored after the end of the fight: this player may already have won.
void Snowballer::HandleGiveUp() {
    if (!app.Get<BattleNetManager>().IsSnowballFightOver())
        player.TakeDamage(player.hpState.Get().hp, player.net.Id());
}
