#include "game/battle/fighters/Snowballer.h"

#include <algorithm>

#include "game/battle/fighters/Attacks.h"
#include "game/battle/fighters/Damage.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/ProjectileLauncher.h"
#include "game/battle/rooms/Level.h"

// A player picks up an envelope from this distance, in units.
static constexpr float pickUpDistance = 2;
static constexpr double growSeconds = 0.3;  // an envelope can be picked up after this time
// units; position errors that the server accepts because of slow connections
static constexpr float positionTolerance = 3;
static constexpr double rocketInterval = 0.1, whirlwindInterval = 0.5;
static constexpr float rocketYawOffset = 30;  // degrees

Snowballer::Snowballer(Object& object, Player& player)
    : NetComponent(object),
      serverEnvelopes{NetVariable<Envelope>(*this), NetVariable<Envelope>(*this),
                      NetVariable<Envelope>(*this), NetVariable<Envelope>(*this)},
      player(player) {}

void Snowballer::OnSpawn() {
    envelopeContents =
        GetHongbaoAbilities(player.fighters.netRandom.seedNet, player.slot == SlotType::P1);
    hasCountdownStarted.Watch(*this, [this](bool hasBegun) {
        if (hasBegun) throwingAllowedAt = app.loop.clock.time + countDownSeconds;
    });
    for (int i = 0; i < maxEnvelopes; ++i)
        serverEnvelopes[i].Watch(*this, [this, i](const Envelope& newEnvelope) {
            envelopesSpawnedAt[i] = app.loop.clock.time;
            visibleEnvelopes[i].Set(newEnvelope);
        });
}

void Snowballer::Update() {
    if (net.IsOwnedLocally() && !player.IsDead() && app.loop.clock.IsEveryFifthFrame())
        PickUpNearbyEnvelope();
}

bool Snowballer::CanThrowSnowball() const {
    return throwingAllowedAt && app.loop.clock.time >= *throwingAllowedAt;
}

void Snowballer::DropEnvelope(glm::vec2 position) {
    for (NetVariable<Envelope>& envelope : serverEnvelopes)
        if (envelope.Get().number == 0)
            return envelope.Set({++droppedEnvelopeCount, position.x, position.y});
}

// Picks up one of the envelopes within reach. If the server refuses, the envelope appears again.
void Snowballer::PickUpNearbyEnvelope() {
    for (int i = maxEnvelopes - 1; i >= 0; --i) {
        const Envelope& envelope = visibleEnvelopes[i].Get();
        const glm::vec3 offset =
            glm::vec3(envelope.x, 0, envelope.z) - player.transform.WorldPosition();
        if (envelope.number == 0 || !IsWithinDistance(offset, pickUpDistance)) continue;
        if (app.loop.clock.time < envelopesSpawnedAt[i] + growSeconds) continue;
        const std::int32_t number = envelope.number;
        visibleEnvelopes[i].Set({});
        return PickUpEnvelopeServerRpc(number);
    }
}

void Snowballer::HandlePickUp(std::int32_t number) {
    for (NetVariable<Envelope>& envelope : serverEnvelopes) {
        const Envelope found = envelope.Get();
        if (number < 1 || found.number != number) continue;
        if (!player.positionHistory.WasWithinDistance({found.x, 0, found.z},
                                                      pickUpDistance + positionTolerance))
            return envelope.ResendValue();
        envelope.Set({});
        return confirmedEnvelopeCount.Set(confirmedEnvelopeCount.Get() + 1);
    }
}

std::int32_t Snowballer::GetPickedEnvelopeCount() const {
    std::int32_t count = confirmedEnvelopeCount.Get();
    for (int i = 0; i < maxEnvelopes; ++i)
        count += visibleEnvelopes[i].Get().number != serverEnvelopes[i].Get().number;
    return count;
}

HongbaoType Snowballer::GetAbilityOfEnvelope(std::int32_t index) const {
    if (index < 0 || envelopeContents.empty()) return HongbaoType::NONE;
    return envelopeContents[static_cast<std::size_t>(index) % envelopeContents.size()];
}

HongbaoType Snowballer::GetNextAbility() const {
    return usedAbilityCount < GetPickedEnvelopeCount() ? GetAbilityOfEnvelope(usedAbilityCount)
                                                       : HongbaoType::NONE;
}

AttackType Snowballer::GetNextAttackType() const {
    return GetNextAbility() == HongbaoType::RPG ? AttackType::RPG : AttackType::THROW;
}

// Throws at the other player. If the player has picked up rockets while the arm was already moving,
// this throw is still a snowball; the rockets are used for the next one.
void Snowballer::ThrowAtOpponent(AttackType attackType) {
    const Player* opponent = player.Companion();
    if (!opponent || opponent->IsDead()) return;
    const ProjectileLaunch launch =
        player.projectileLauncher
            .PrepareProjectileLaunches(ProjectileId::ArrowSnow, opponent->net.Id())
            .front();
    const glm::vec3 opponentPosition = opponent->transform.WorldPosition();
    Throw newThrow{Throw::noAbility, launch.x,           launch.z,
                   launch.yaw,       opponentPosition.x, opponentPosition.z};
    const HongbaoType ability = GetNextAbility();
    const bool isRocket = ability == HongbaoType::RPG;
    if (ability != HongbaoType::NONE && isRocket == (attackType == AttackType::RPG))
        newThrow.ability = usedAbilityCount;
    PerformThrow(newThrow);
    ThrowServerRpc(newThrow);
}

void Snowballer::HandleThrow(Throw newThrow) {
    const Player* opponent = player.Companion();
    const bool hasAbility =
        newThrow.ability == Throw::noAbility ||
        (newThrow.ability >= usedAbilityCount && newThrow.ability < confirmedEnvelopeCount.Get());
    if (!hasAbility || !opponent || !CanThrowSnowball()) return;
    const glm::vec3 from(newThrow.x, 0, newThrow.z),
        opponentPosition(newThrow.toX, 0, newThrow.toZ);
    if (!IsWithinDistance(from - player.GetNetworkPosition(), positionTolerance) ||
        !opponent->positionHistory.WasWithinDistance(opponentPosition, positionTolerance))
        return;
    const bool isRocket = GetAbilityOfEnvelope(newThrow.ability) == HongbaoType::RPG;
    if (!player.attacks.CountProjectileIfAllowed(isRocket ? ProjectileId::ArrowRPG
                                                          : ProjectileId::ArrowSnow))
        return;
    PerformThrow(newThrow);
    ThrowClientRpc(newThrow);
}

void Snowballer::ShowThrow(Throw newThrow) {
    if (!net.IsOwnedLocally()) PerformThrow(newThrow);
}

// Shows the throw and launches its projectiles. Runs on each peer.
void Snowballer::PerformThrow(const Throw& newThrow) {
    if (newThrow.ability != Throw::noAbility) usedAbilityCount = newThrow.ability + 1;
    const HongbaoType ability = GetAbilityOfEnvelope(newThrow.ability);
    const glm::vec3 from(newThrow.x, 0, newThrow.z);
    throwPerformed.Emit(ability);
    switch (ability) {
        case HongbaoType::CAT:
            return ThrowCat(from);
        case HongbaoType::FIREWORK:
            return LaunchFirework(from, {newThrow.toX, 0, newThrow.toZ});
        case HongbaoType::SNOWBALLBIG:
            return LaunchProjectile(ProjectileId::ArrowSnowBig, from, newThrow.yaw);
        case HongbaoType::RPG:
            for (const int i : {0, 1, 2})
                app.loop.Delay(*this, i * rocketInterval, [=, this, yaw = newThrow.yaw] {
                    const float yawOffset = i == 0   ? 0
                                            : i == 1 ? -rocketYawOffset
                                                     : rocketYawOffset;
                    LaunchProjectile(ProjectileId::ArrowRPG, from, yaw + yawOffset);
                });
            return;
        default:
            return LaunchProjectile(ProjectileId::ArrowSnow, from, newThrow.yaw);
    }
}

void Snowballer::LaunchProjectile(ProjectileId id, glm::vec3 from, float yaw) {
    if (const Player* opponent = player.Companion())
        player.projectileLauncher.LaunchProjectile({id, opponent->net.Id(), from.x, from.z, yaw});
}

void Snowballer::LaunchFirework(glm::vec3 from, glm::vec3 to) {
    Object& fireworkObject = player.fighters.level->object.AddChild("firework");
    fireworkObject.Add<Transform>(from);
    auto& firework = fireworkObject.Add<Firework>(player, to);
    std::erase_if(fireworks, [](const auto& oldFirework) { return !oldFirework; });
    fireworks.push_back(firework);
    fireworkLaunched.Emit(firework);
}

// Throws a cat to the mirrored position on the other half of the field.
void Snowballer::ThrowCat(glm::vec3 from) {
    constexpr float centreLineZ = -12, speed = 14;
    constexpr double minFlightSeconds = 0.3;
    const float distance = 2 * std::abs(centreLineZ - from.z);
    const CatThrow cat{from,
                       {from.x, 0, 2 * centreLineZ - from.z},
                       std::max<double>(distance / speed, minFlightSeconds)};
    catThrown.Emit(cat);
    const double spinDelay = cat.flightSeconds + CatThrow::secondsBeforeSpin;
    app.loop.Delay(*this, spinDelay, [this, from = cat.targetPosition] {
        const Player* opponent = player.Companion();
        if (!opponent) return;
        const float yaw = GetYawFromTo(from, opponent->transform.WorldPosition());
        for (const double whirlwindDelay : {0.0, whirlwindInterval})
            app.loop.Delay(*this, whirlwindDelay,
                           [=, this] { LaunchProjectile(ProjectileId::ArrowTornado, from, yaw); });
    });
}

// Returns whether the hit can be true. Both players must be alive, because the first death decides
// the fight.
bool Snowballer::IsPlausibleHit(const HitInfo& hit) {
    if (player.IsDead() || hit.defender.IsDead()) return false;
    if (hit.type != AttackType::FIREWORK) return player.projectileLauncher.IsPlausibleHit(hit);
    return std::ranges::any_of(fireworks, [&](const WeakRef<Firework>& firework) {
        return firework && firework->IsPlausibleHit(hit.defender);
    });
}

void Snowballer::HandleGiveUp() { player.fighters.playerGaveUp.Emit(player); }
