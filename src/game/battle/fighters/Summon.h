#pragma once
#include "engine/anim/Area.h"
#include "engine/core/Loop.h"
#include "engine/core/Task.h"
#include "engine/net/NetCall.h"
#include "engine/records/Record.h"
#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/data/BuffNames.h"

class Character;

// What is called up, where, and for whom it is meant.
struct SummonRequest {
    std::string name;
    NetId target = 0;
    float x = 0, z = 0, yaw = 0;
    RECORD(SummonRequest, name, target, x, z, yaw)
};

class Summon;
using SummonScript = Task<> (*)(Summon&);

// By the name that its looks have too; null where nothing bears it. Families of treasures have
// them.
SummonScript FindSummonScript(std::string_view name);

// An egg, a wave, a giant sword: what treasures, pets and suits call up for a fighter. Each peer
// has its own, which plays the script of its name; what it does to others counts once. Whoever
// shows it adds children to its object, which ends once it is over and they are gone.
class Summon final : public Component {
public:
    Summon(Object& object, Character& owner, NetId target);  // has its Transform already
    void Start() override;                                   // its looks have come by now
    void Update() override;

    // For its script
    bool Has(std::int32_t treasure) const;  // whether its owner does
    double Age() const;                     // in seconds
    Loop::Wait Wait(double seconds) const { return Seconds(app.loop, seconds); }
    // Until it strikes there. Whoever it is meant for can see that ground.
    Loop::Wait TelegraphArea(const HitArea& where, float seconds);
    Loop::Wait TelegraphArea(float reach, float seconds) {
        return TelegraphArea(HitArea{.size = reach}, seconds);
    }
    float PickByOwner(float players, float bosses) const;  // by who its owner is
    Task<> Grow(float to, double seconds);
    std::vector<Character*> Foes(
        float reach) const;  // whose bodies are that near, if it may strike
    std::vector<Character*> Friends(float reach) const;
    void Hit(Character& foe, AttackType type) const;
    bool HitAllFoes(float reach, AttackType type) const;  // all of them, if there are any
    void ApplyDebuff(Character& foe, BuffNameType buff, std::int32_t count) const;
    void HealByFraction(Character& fighter, float share) const;  // of its health

    const WeakRef<Character> owner, target;
    Transform& transform;
    float size = 1;                    // of what is seen
    float beamLength = 0;              // of a beam
    int sequenceIndex = 0;             // how many of its kind came before, where they sound in turn
    std::vector<HitArea> dangerAreas;  // that it hurts, from its `first` second on
    float firstHitTime = 0;
    bool IsOver() const { return isOver; }
    Event<> burst;                          // it is seen once more
    Event<const std::string&> soundPlayed;  // which one is heard now
    Event<> screenShaken;                   // the screen of its owner
    Event<double> hitPaused;                // for so many seconds it stands still, as it has hit

private:
    const double startedAt;
    std::optional<Task<>> script;
    bool isOver = false;
};

// All that a fighter has called up.
class Summons final : public NetComponent {
public:
    Summons(Object& object, Character& owner) : NetComponent(object), owner(owner) {}

    // On the server: all peers have it.
    void Spawn(const std::string& name, glm::vec3 place, const Character* target = nullptr);
    // On this peer, while all others do the same: its pets call for themselves.
    Summon& SpawnLocally(const std::string& name, const AttackOrigin& spot, NetId target = 0);

    Event<Summon&> made;  // for whoever shows them

private:
    void HandleSummon(SummonRequest summoning);

    Character& owner;
    ClientRpc<SummonRequest> SummonClientRpc{*this, &Summons::HandleSummon};
};
