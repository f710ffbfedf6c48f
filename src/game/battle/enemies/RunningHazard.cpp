#include "game/battle/enemies/RunningHazard.h"

#include <algorithm>
#include <cmath>

#include "engine/net/NetSession.h"
#include "game/battle/enemies/Enemy.h"
#include "game/battle/enemies/Muzzles.h"
#include "game/battle/enemies/Reach.h"
#include "game/battle/enemies/Threats.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/SilentHits.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/rooms/Flight.h"

RunningHazard::RunningHazard(Object& object, Enemy& caster, const Hazard& hazard, float age)
    : Component(object),
      distance(hazard.distance),
      seconds(hazard.seconds),
      caster(caster),
      attack(AttackOf(caster)),
      hazard(hazard),
      transform(*object.Find<Transform>()),
      start(transform.position),
      target(caster.brain.Target()),
      startedAt(app.loop.clock.time - age),
      next(hazard.first) {
    // What has come down already hurts nobody to whom it was not shown.
    if (age > next)
        next =
            hazard.every > 0 ? next + hazard.every * std::ceil((age - next) / hazard.every) : age;
}

float RunningHazard::Age() const { return static_cast<float>(app.loop.clock.time - startedAt); }

void RunningHazard::Update() {
    const float passed = Age();
    if (!isOver && Goes()) {
        Move(passed);
        for (; passed >= after && next <= std::min(passed, hazard.until); next += hazard.every) {
            Hurt();
            if (hazard.every == 0) break;
        }
        if (passed < Length()) return;
    }
    if (!std::exchange(isOver, true)) over.Emit();
    if (object.Children().empty()) object.Destroy();
}

float RunningHazard::Length() const {
    return seconds > 0 && hazard.back == 0 ? std::min(hazard.until, after + seconds) : hazard.until;
}

bool RunningHazard::Goes() const {
    if (!caster || isSpent) return false;
    if (hazard.isShot) return true;
    if (caster->IsDead()) return false;
    return !hazard.isHeld || caster->brain.IsAttacking();
}

void RunningHazard::Move(float passed) {
    if (hazard.isHeld) {
        const Spot muzzle = MuzzleOf(*caster, hazard.muzzle);
        transform.position = muzzle.place;
        if (!hazard.isAimed)
            transform.SetYaw(glm::degrees(std::atan2(muzzle.ahead.x, muzzle.ahead.z)));
    }
    if (hazard.isShot) return Fly();
    if (seconds > 0) {
        float share = std::clamp((passed - after) / seconds, 0.0f, 1.0f);
        if (hazard.back > 0) share -= std::clamp((passed - hazard.back) / seconds, 0.0f, 1.0f);
        transform.position = start + transform.Ahead() * (distance * share);
    }
    if (hazard.isCut) Cut();
}

void RunningHazard::Fly() {
    if (target) RotateToFollow(transform, target->transform, hazard.homing);
    const auto step = static_cast<float>(app.loop.clock.Delta());
    transform.position += transform.Ahead() * (distance / seconds * step);
    isSpent = IsBlocked(*caster->fighters.level, transform.position);
}

// By a wall, or by the first player in its way.
void RunningHazard::Cut() {
    float longest = hazard.areas.front().size;
    for (const Player* player : caster->fighters.listPlayer) {
        if (player->IsDead() || !IsInRectangle(0, longest, transform, *player)) continue;
        const glm::vec3 way = player->transform.WorldPosition() - transform.position;
        longest = std::clamp(glm::dot(way, transform.Ahead()), 0.0f, longest);
    }
    for (reach = 0; reach < longest; reach += groundEdge)
        if (IsBlocked(*caster->fighters.level, transform.position + transform.Ahead() * reach))
            return;
    reach = longest;
}

std::optional<Area> RunningHazard::Meets(const Player& player) const {
    for (Area area : hazard.areas) {
        if (hazard.isCut) area.size = reach;
        if (Hits(area, transform, player)) return area;
    }
    return {};
}

// A shot ends on whomever it meets first, though each client reports the blows on its own player
// only.
void RunningHazard::Hurt() {
    const std::vector<Player*> tested = caster->fighters.Tested();
    for (Player* player : caster->fighters.listPlayer) {
        const bool isTested = std::ranges::count(tested, player) > 0;
        if (isSpent || player->IsDead() || !(hazard.isShot || isTested)) continue;
        const std::optional<Area> area = Meets(*player);
        if (!area) continue;
        isSpent = hazard.isShot;
        if (isTested) Strike(*player, *area);
    }
}

void RunningHazard::Strike(Player& player, const Area& area) const {
    if (hazard.isHarmless) return Hinder(player, area);
    if (!caster->session.IsClient()) return LookOn(player, area);
    if (!hazard.gives.empty()) caster->casts.BuffServerRpc(hazard.name);
    caster->ClientDamage(player, caster->Stroke());
}

// What strikes nobody the server decides alone. Where the player was as its own screen showed this
// is known there a round trip later.
void RunningHazard::Hinder(Player& player, const Area& area) const {
    if (!caster->session.IsServer()) return;
    const double known = caster->session.RoundTrip(player.net.Owner());
    app.loop.Delay(player, known,
                   [from = caster, &hazard = hazard, &player, ground = Sweep{area, transform}] {
                       if (from && !from->IsDead() && Hits(ground.area, ground.from, player))
                           from->casts.Give(hazard, player);
                   });
}

void RunningHazard::LookOn(Player& player, const Area& area) const {
    if (!Lands({*caster, player, caster->Stroke()})) return;
    player.object.Find<SilentHits>()->See(
        {{area, transform}}, [from = caster, &hazard = hazard, &player, stroke = caster->Stroke()] {
            if (!from) return;
            if (!from->IsDead()) from->casts.Give(hazard, player);
            from->ServerDamage(player, stroke);
        });
}
