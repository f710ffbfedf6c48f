#pragma once
#include "engine/net/NetCall.h"
#include "game/battle/fighters/Bonuses.h"
#include "game/battle/fighters/Hurt.h"
#include "game/data/SuitInfo.h"

class Player;
class Summons;

// When treasures act: on the server, and where it says so on the owner's client too.
enum class TreasureTrigger {
    Gained,             // this very treasure
    AnyGained,          // this one or another
    RoomBegins,         // one with enemies
    AttackBegins,       // its own, of any kind; on each peer
    RageBeginsOnPeer,   // as it begins; on each peer
    CriticalChance,     // how likely its next attack is critical; on its client too
    AttackChosen,       // what becomes of that attack; on its client too
    Hit,                // its own blade or staff lands
    IndirectHit,        // a pet, or what it has summoned
    CriticalHit,        // any critical one, after these two
    DamageDealt,        // the damage of any of them is done
    BeforeHitTaken,     // a blow or a trap is about to reach it; who takes that, saves it
    BeforeDamageTaken,  // that costs it health; who takes it, saves nearly all
    HealthChanged,      // of its own, a frame ago
    HealthLost,
    RageBegins,
    RageTicks,
    RageEnds,
    CompanionRages,
    Walking,     // every fifth frame
    FifthFrame,  // of the battle, whatever it does
    EachSecond,
    EnemyFallen,       // by its hand
    BossAttackChosen,  // of the player boss: its next attack
    BossAttackLands,   // and that comes down, whether it hits or not; `other` is whom it is not
                       // meant for
};

// What its owner's client sees as it attacks.
struct AttackContext {
    bool isBehindTarget = false;        // in its target's back
    bool isTargetAtFullHealth = false;  // the target is
    bool isRaging = false;
};

// What has happened, as far as treasures care.
struct TriggerContext {
    Character* target = nullptr;  // whom it hits or has felled
    AttackType type{};
    float modifier = 0;       // what treasures add: to damage as a share, to luck as a chance
    std::int32_t damage = 0;  // that was done
    bool isAbsorbed = false;  // by a treasure, in its holder's place
    AttackContext attackContext{};
};

// What a player has found in a run, and all that it needs to go on. Who returns gets it back.
struct TreasureState {
    std::vector<std::int32_t> treasureList;  // ids, in the order in which they were gained
    std::int32_t pickedPass = 0;             // the last room whose offer was taken
    double walkDistance = 0;
    std::vector<std::pair<std::int32_t, double>> notes;  // what single treasures keep in mind
    RECORD(TreasureState, treasureList, pickedPass, walkDistance, notes)

    double GetValue(std::int32_t id) const;  // 0 at first; its family says what it means
    void SetValue(std::int32_t id, double note);
};

// A player's treasures, the same list on all peers. The server gives them. The player boss has
// those of its record from the start.
class Treasures final : public NetComponent {
public:
    // After its Summons.
    Treasures(Object& object, Character& fighter);
    void OnSpawn() override;
    void Update() override;

    bool Has(std::int32_t id) const;  // of suits, by the id of their skill
    SuitInfo setBonusInfo;            // of the suit that it wears whole

    static constexpr int offerSize = 3;
    // Those of which the player can pick one now that the room is cleared; else none. The way
    // out waits for it.
    std::vector<std::int32_t> Offer() const;
    // Its owner picks. A refusal brings the offer back.
    void Pick(std::int32_t id);

    // On the server
    void Grant(std::int32_t id);  // as if picked
    void Restore(TreasureState before) { state = std::move(before); }
    void SendTo(ClientId client) { RestoreTreasuresClientRpc.To(client, state); }

    Event<std::int32_t> gained;  // on each peer
    Event<> changed;             // the list: by that, or as somebody returns

    // Where a fight asks them
    float GetCriticalBonus(
        const AttackContext& sight);  // what is added to the chance of a critical blow
    AttackType ModifyAttackType(AttackType drawn, const AttackContext& sight);
    void OnAttackBegins(AttackType type) { Trigger(TreasureTrigger::AttackBegins, {.type = type}); }
    std::vector<AttackContext> GetPossibleContexts()
        const;                                // on the server: what its client may see
    float Multiplier(AttackType type) const;  // of blows whose strength is a treasure's
    float ModifyDamage(const HitInfo& blow, float damage);  // on the server: what they make of it
    bool TryAbsorb(TreasureTrigger on);  // on the server: whether one takes a blow
    void Trigger(TreasureTrigger on, TriggerContext moment = {});

    // For treasures: what they change of their holder, each in its own name.
    void SetBonus(std::int32_t id, const Bonus& bonus, double until = Bonuses::always);
    void ClearBonus(std::int32_t id);
    void SyncValue(std::int32_t id, double note);  // what its looks follow on each peer
    bool IsBoss() const { return !player; }
    float PickByOwner(float players, float bosses) const { return player ? players : bosses; }
    Player* Companion() const;
    bool Walks() const;

    Character& fighter;
    Summons& summons;
    TreasureState state;

private:
    Player* const player;  // none for the player boss

    void WatchRoom();
    void OnFightBegins();
    void RunEffects(TreasureTrigger on, TriggerContext& moment);
    void Gain(std::int32_t id);
    void ActGained(std::int32_t id);
    void Mount();
    void HandlePick(std::int32_t id);
    void FinalTreasure(std::int32_t id, std::int32_t pickedPass);
    void HandleState(TreasureState now);
    void HandleValue(std::int32_t id, double note) { state.SetValue(id, note); }
    void HandleRefusal() { isPicking = false; }

    ServerRpc<std::int32_t> TreasureServerRpc{*this, &Treasures::HandlePick};
    ClientRpc<std::int32_t, std::int32_t> TreasureClientRpc{*this, &Treasures::FinalTreasure};
    ClientRpc<> RefuseClientRpc{*this, &Treasures::HandleRefusal};
    ClientRpc<std::int32_t, double> NoteClientRpc{*this, &Treasures::HandleValue};
    ClientRpc<TreasureState> RestoreTreasuresClientRpc{*this, &Treasures::HandleState};

    bool isPicking = false;  // the server has not answered yet
    bool hasHealthChanged = false, hasLostHealth = false;
    double secondAt = 0, ragedAt = 0, calmedAt = -100;
    std::size_t rageTicks = 0;  // of this rage
};
