#pragma once
#include "engine/anim/HitArea.h"
#include "engine/core/Loop.h"
#include "engine/core/Task.h"
#include "engine/net/RemoteCall.h"
#include "engine/records/Record.h"
#include "game/data/BuffNames.h"

class Character;
class Transform;
enum class AttackType : std::int32_t;
struct AttackOrigin;

// The message that makes clients create a summon: its name, position and target.
struct SummonRequest {
    std::string name;  // name of the summon's script and of its visual effect
    NetId target = 0;
    float x = 0, z = 0, yaw = 0;
    RECORD(SummonRequest, name, target, x, z, yaw)
};

class Summon;
using SummonScript = Task<> (*)(Summon&);

// Returns the script with this name, or null if there is none. Scripts are defined in the folder
// `treasures/families`.
SummonScript FindSummonScript(std::string_view name);

// An effect that treasures, pets and suits create for a fighter, such as an egg, a wave or a giant
// sword. Each peer runs the script that has the summon's name; damage is applied only once. The
// visual effects are child objects. The summon's object is destroyed after the script has ended and
// all children are gone, or when the owner no longer exists.
class Summon final : public Component {
public:
    // The object must already have its Transform.
    Summon(Object& object, Character& owner, NetId target);
    void Start() override;  // runs the script; the views have been added by now
    void Update() override;

    // For scripts:
    bool HasTreasure(std::int32_t treasureId) const;
    double GetAge() const;
    Loop::Wait Wait(double seconds) const { return Seconds(app.loop, seconds); }
    // Announces that the summon will hit this area, and waits for `seconds`, until the hit. If the
    // owner is the PlayerBoss, bots avoid the area, and the warning in the visual effect lasts
    // until the hit.
    Loop::Wait TelegraphArea(const HitArea& area, float seconds);
    Loop::Wait TelegraphArea(float reach, float seconds) {
        return TelegraphArea(HitArea{.radiusOrLength = reach}, seconds);
    }
    float ChooseForPlayerOrBoss(float playerValue, float bossValue) const;
    Task<> ScaleTo(float to, double seconds);
    // Return the owner's enemies or allies in range, including their body radius. The owner itself
    // is one of the allies.
    std::vector<Character*> FindFoes(float reach) const;
    std::vector<Character*> FindAllies(float reach) const;
    void Hit(Character& foe, AttackType type) const;
    bool HitAllFoes(float reach, AttackType type) const;  // returns whether any are in reach
    void ApplyDebuff(Character& foe, BuffNameType buff, std::int32_t count) const;
    // `fraction` refers to the fighter's maximum health.
    void HealByFraction(Character& fighter, float fraction) const;

    const WeakRef<Character> owner, target;
    Transform& transform;
    const double startedAt;
    float size = 1;        // scale of the visual effect
    float beamLength = 0;  // visible length in units, not the reach; 0 for summons without a beam
    int petCloudSoundIndex = 0;        // how many clouds the pet has created before
    std::vector<HitArea> dangerAreas;  // areas that hurt from `firstHitTime` on
    float firstHitTime = 0;            // seconds after the start of the summon
    bool IsOver() const { return isOver; }
    Event<> effectRestartRequested;
    Event<const std::string&> soundRequested;
    Event<> screenShakeRequested;     // shakes the screen of the owner's client
    Event<double> hitPauseRequested;  // the effect pauses for this number of seconds after a hit

private:
    std::optional<Task<>> runningScript;
    bool isOver = false;
};

// Creates summons for a fighter.
class Summons final : public NetComponent {
public:
    Summons(Object& object, Character& owner) : NetComponent(object), owner(owner) {}

    // On the server: creates a summon on all peers.
    void Spawn(const std::string& name, glm::vec3 position, const Character* target = nullptr);
    // Creates a summon on this peer only. For code that runs on all peers, such as that of pets.
    Summon& SpawnSummonLocally(const std::string& name, const AttackOrigin& origin,
                               NetId target = 0);

    Event<Summon&> summonCreated;

private:
    void HandleSummon(SummonRequest request);

    Character& owner;
    ClientRpc<SummonRequest> SummonClientRpc{*this, &Summons::HandleSummon};
};
