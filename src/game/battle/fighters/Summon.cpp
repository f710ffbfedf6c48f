#include "game/battle/fighters/Summon.h"

#include "engine/core/Rounding.h"
#include "engine/net/NetSession.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/fighters/Treasures.h"
#include "game/battle/rooms/Level.h"

Summon::Summon(Object& object, Character& owner, NetId target)
    : Component(object),
      owner(owner),
      target(owner.session.Find<Character>(target)),
      transform(*object.Find<Transform>()),
      startedAt(app.loop.clock.time) {}

void Summon::Start() {
    // Scripts need the owner, who may already have left the battle.
    if (owner) runningScript = FindSummonScript(object.name)(*this);
}

void Summon::Update() {
    if (runningScript && (!owner || runningScript->IsDone())) {
        runningScript.reset();
        isOver = true;
    }
    if (!owner || (isOver && object.Children().empty())) object.Destroy();
}

float Summon::ChooseForPlayerOrBoss(float playerValue, float bossValue) const {
    return owner->IsPlayer() ? playerValue : bossValue;
}

bool Summon::HasTreasure(std::int32_t treasureId) const {
    const auto* treasures = owner->object.Find<Treasures>();
    return treasures && treasures->OwnsTreasure(treasureId);
}

double Summon::GetAge() const { return app.loop.clock.time - startedAt; }

Loop::Wait Summon::TelegraphArea(const HitArea& area, float seconds) {
    dangerAreas = {area};
    firstHitTime = static_cast<float>(GetAge()) + seconds;
    return Wait(seconds);
}

Task<> Summon::ScaleTo(float to, double seconds) {
    const float from = size;
    const double startAge = GetAge();
    while (size != to) {
        const double progress = std::min(1.0, (GetAge() - startAge) / seconds);
        size = progress < 1 ? glm::mix(from, to, static_cast<float>(progress)) : to;
        co_await NextFrame(app.loop);
    }
}

std::vector<Character*> Summon::FindFoes(float reach) const {
    std::vector<Character*> foesInRange;
    for (Character* foe : GetFoes(*owner))
        if (IsInCircle(transform, *foe, reach)) foesInRange.push_back(foe);
    return foesInRange;
}

std::vector<Character*> Summon::FindAllies(float reach) const {
    std::vector<Character*> alliesInRange;
    for (Character* ally : GetAllies(*owner))
        if (IsInCircle(transform, *ally, reach)) alliesInRange.push_back(ally);
    return alliesInRange;
}

void Summon::Hit(Character& foe, AttackType type) const { owner->DealSummonDamage(foe, type, {}); }

bool Summon::HitAllFoes(float reach, AttackType type) const {
    const std::vector<Character*> foesInRange = FindFoes(reach);
    for (Character* foe : foesInRange) Hit(*foe, type);
    return !foesInRange.empty();
}

void Summon::ApplyDebuff(Character& foe, BuffNameType buff, std::int32_t count) const {
    if (owner->session.IsServer()) foe.buffs.Add(buff, count, *owner);
}

void Summon::HealByFraction(Character& fighter, float fraction) const {
    if (owner->session.IsServer())
        fighter.Heal(RoundToDecimals(fraction * static_cast<float>(fighter.attribute.final.HPMax)),
                     owner->net.Id());
}

// The summon faces its target, or the same way as its owner if it has none.
void Summons::Spawn(const std::string& name, glm::vec3 position, const Character* target) {
    if (!FindSummonScript(name))
        throw std::logic_error("no treasure family defines the summon " + name);
    if (!owner.fighters.level) return;  // the battle is over
    SummonRequest request{name, 0, position.x, position.z, owner.transform.Yaw()};
    if (target) {
        const glm::vec3 offset = target->GetNetworkPosition() - position;
        request.target = target->net.Id();
        request.yaw = glm::degrees(std::atan2(offset.x, offset.z));
    }
    if (!session.IsHost()) HandleSummon(request);
    SummonClientRpc(request);
}

void Summons::HandleSummon(SummonRequest request) {
    const auto& [name, target, x, z, yaw] = request;
    if (FindSummonScript(name)) SpawnSummonLocally(name, {glm::vec3(x, 0, z), yaw}, target);
}

Summon& Summons::SpawnSummonLocally(const std::string& name, const AttackOrigin& origin,
                                    NetId target) {
    Object& object = owner.fighters.level->object.AddChild(name);
    const float yaw = glm::degrees(std::atan2(origin.forward.x, origin.forward.z));
    object.Add<Transform>(origin.position).SetYaw(yaw);
    Summon& summon = object.Add<Summon>(owner, target);
    summonCreated.Emit(summon);
    return summon;
}
