#include "game/battle/snowballs/Snowballer.h"

#include <algorithm>

#include "game/battle/fighters/Attacks.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Shots.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleNetManager.h"
#include "game/battle/run/BattleScene.h"

static constexpr float reach = 2;           // of envelopes, units
static constexpr double growSeconds = 0.3;  // until one can be picked up
static constexpr float leeway = 3;          // units, on a slow line
static constexpr double betweenRockets = 0.1, betweenWhirlwinds = 0.5;
static constexpr float rocketAside = 30;  // degrees

Snowballer::Snowballer(Object& object, Player& player)
    : NetPart(object),
      fallen{NetVariable<Envelope>(*this), NetVariable<Envelope>(*this),
             NetVariable<Envelope>(*this), NetVariable<Envelope>(*this)},
      player(player) {}

void Snowballer::OnSpawn() {
    pool = GetHongbaoAbilities(player.scene.netRandom.seedNet, player.slot == SlotType::P1);
    isCountedDown.Watch(*this, [this](bool hasBegun) {
        if (hasBegun) throwsFrom = app.loop.clock.time + countDownSeconds;
    });
    for (int i = 0; i < mostEnvelopes; ++i)
        fallen[i].Watch(*this, [this, i](const Envelope& now) {
            fellAt[i] = app.loop.clock.time;
            envelopes[i].Set(now);
        });
}

void Snowballer::Update() {
    if (net.IsOwned() && !player.IsDead() && app.loop.clock.EveryFifthFrame()) PickUp();
}

bool Snowballer::MayThrow() const { return throwsFrom && app.loop.clock.time >= *throwsFrom; }

// --- envelopes

void Snowballer::Drop(glm::vec2 place) {
    for (NetVariable<Envelope>& envelope : fallen)
        if (envelope.Get().number == 0) return envelope.Set({++dropped, place.x, place.y});
}

// One at a time, the latest first. A refusal brings it back.
void Snowballer::PickUp() {
    for (int i = mostEnvelopes - 1; i >= 0; --i) {
        const Envelope& envelope = envelopes[i].Get();
        const glm::vec3 way =
            glm::vec3(envelope.x, 0, envelope.z) - player.transform.WorldPosition();
        if (envelope.number == 0 || !InDistance(way, reach)) continue;
        if (app.loop.clock.time < fellAt[i] + growSeconds) continue;
        const std::int32_t number = envelope.number;
        envelopes[i].Set({});
        return PickUpServerRpc(number);
    }
}

void Snowballer::TakePickUp(std::int32_t number) {
    for (NetVariable<Envelope>& envelope : fallen) {
        const Envelope found = envelope.Get();
        if (number < 1 || found.number != number) continue;
        if (!player.trail.WasWithin({found.x, 0, found.z}, reach + leeway))
            return envelope.Resend();
        envelope.Set({});
        return picked.Set(picked.Get() + 1);
    }
}

std::int32_t Snowballer::Picked() const {
    std::int32_t count = picked.Get();
    for (int i = 0; i < mostEnvelopes; ++i)
        count += envelopes[i].Get().number != fallen[i].Get().number;
    return count;
}

HongbaoType Snowballer::AbilityAt(std::int32_t number) const {
    if (number < 0 || pool.empty()) return HongbaoType::NONE;
    return pool[static_cast<std::size_t>(number) % pool.size()];
}

HongbaoType Snowballer::NextAbility() const {
    return used < Picked() ? AbilityAt(used) : HongbaoType::NONE;
}

AttackType Snowballer::NextSwing() const {
    return NextAbility() == HongbaoType::RPG ? AttackType::RPG : AttackType::THROW;
}

// --- throws

// Whoever picks up a rocket in the middle of a throw keeps it for the next one.
void Snowballer::ThrowClient(AttackType swing) {
    const Player* other = player.Companion();
    if (!other || other->IsDead()) return;
    const Shot start = player.shots.Aim(ProjectileId::ArrowSnow, other->net.Id()).front();
    const glm::vec3 goal = other->transform.WorldPosition();
    Throw made{Throw::plain, start.x, start.z, start.yaw, goal.x, goal.z};
    const HongbaoType next = NextAbility();
    const bool isRocket = next == HongbaoType::RPG;
    if (next != HongbaoType::NONE && isRocket == (swing == AttackType::RPG)) made.ability = used;
    Perform(made);
    ThrowServerRpc(made);
}

void Snowballer::TakeThrow(Throw made) {
    const Player* other = player.Companion();
    const bool has =
        made.ability == Throw::plain || (made.ability >= used && made.ability < picked.Get());
    if (!has || !other || !MayThrow()) return;
    const glm::vec3 from(made.x, 0, made.z), goal(made.toX, 0, made.toZ);
    if (!InDistance(from - player.PublishedPlace(), leeway) ||
        !other->trail.WasWithin(goal, leeway))
        return;
    const bool isRocket = AbilityAt(made.ability) == HongbaoType::RPG;
    if (!player.attacks.Looses(isRocket ? ProjectileId::ArrowRPG : ProjectileId::ArrowSnow)) return;
    Perform(made);
    ThrowClientRpc(made);
}

void Snowballer::ShowThrow(Throw made) {
    if (!net.IsOwned()) Perform(made);
}

// On each peer.
void Snowballer::Perform(const Throw& made) {
    if (made.ability != Throw::plain) used = made.ability + 1;
    const HongbaoType ability = AbilityAt(made.ability);
    const glm::vec3 from(made.x, 0, made.z);
    thrown.Emit(ability);
    switch (ability) {
        case HongbaoType::CAT:
            return Release(from);
        case HongbaoType::FIREWORK:
            return Launch(from, {made.toX, 0, made.toZ});
        case HongbaoType::SNOWBALLBIG:
            return Loose(ProjectileId::ArrowSnowBig, from, made.yaw);
        case HongbaoType::RPG:
            for (const int i : {0, 1, 2})
                app.loop.Delay(*this, i * betweenRockets, [=, this, yaw = made.yaw] {
                    const float aside = i == 0 ? 0 : i == 1 ? -rocketAside : rocketAside;
                    Loose(ProjectileId::ArrowRPG, from, yaw + aside);
                });
            return;
        default:
            return Loose(ProjectileId::ArrowSnow, from, made.yaw);
    }
}

void Snowballer::Loose(ProjectileId id, glm::vec3 from, float yaw) {
    if (const Player* other = player.Companion())
        player.shots.Loose({id, other->net.Id(), from.x, from.z, yaw});
}

void Snowballer::Launch(glm::vec3 from, glm::vec3 to) {
    Object& made = player.fighters.level->object.AddChild("firework");
    made.Add<Transform>(from);
    auto& firework = made.Add<Firework>(player, to);
    std::erase_if(fireworks, [](const auto& old) { return !old; });
    fireworks.push_back(firework);
    launched.Emit(firework);
}

// The nearer to the middle it starts, the shorter its way.
void Snowballer::Release(glm::vec3 from) {
    constexpr float middle = -12, speed = 14;
    constexpr double shortest = 0.3;
    const float way = 2 * std::abs(middle - from.z);
    const CatThrow cat{
        from, {from.x, 0, 2 * middle - from.z}, std::max<double>(way / speed, shortest)};
    released.Emit(cat);
    const double whirls = cat.flightSeconds + CatThrow::restSeconds;
    app.loop.Delay(*this, whirls, [this, from = cat.to] {
        const Player* other = player.Companion();
        if (!other) return;
        const float yaw = Position2Angle(from, other->transform.WorldPosition());
        for (const double later : {0.0, betweenWhirlwinds})
            app.loop.Delay(*this, later,
                           [=, this] { Loose(ProjectileId::ArrowTornado, from, yaw); });
    });
}

// Only while both stand: the first to fall has lost.
bool Snowballer::CanHaveStruck(const Blow& blow) {
    if (player.IsDead() || blow.defender.IsDead()) return false;
    if (blow.type != AttackType::FIREWORK) return player.shots.CanHaveHit(blow);
    return std::ranges::any_of(fireworks, [&](const Ref<Firework>& firework) {
        return firework && firework->CanHaveBurnt(blow.defender);
    });
}

// Who has won already has not.
void Snowballer::TakeGiveUp() {
    if (!app.Get<BattleNetManager>().IsSnowballFightOver())
        player.Take(player.hpState.Get().hp, player.net.Id());
}
