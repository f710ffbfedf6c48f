#pragma once
#include <limits>

#include "engine/net/RemoteCall.h"
#include "game/data/SuitInfo.h"

class Character;
class Player;
class Summons;
enum class AttackType : std::int32_t;
struct Bonus;
struct HitInfo;

// The events that run effects of treasures. They run on the server; the comments say which also run
// on clients. "Owner" is the player or PlayerBoss who has the treasures.
enum class TreasureTrigger {
    TreasureGained,  // the owner gains the treasure that has the effect
    AnyTreasureGained,
    // a room with enemies begins, except in the tutorial; for a PlayerBoss: its fight begins
    RoomBegins,
    // the owner starts an attack of any type; for players also on clients, for a PlayerBoss already
    // when it chooses the attack
    AttackBegins,
    RageBeginsOnPeer,  // the owner's rage begins; only for players, on each peer
    // the chance that the owner's next attack is critical is being calculated, and treasures can
    // increase it; also on the owner's client
    CriticalChanceCalculated,
    AttackTypeChosen,  // can change the type of the owner's next attack; also on the owner's client
    Hit,               // for each enemy that the owner hits with its melee weapon or staff
    IndirectHit,       // a pet or summon of the owner hits
    CriticalHit,       // the same hit as the preceding `Hit` or `IndirectHit`, if it is critical
    DamageDealt,
    // an attack or a trap is about to hit the owner; a treasure can absorb the hit completely
    BeforeHitTaken,
    // an attack is about to cost the owner health; a treasure can reduce the damage to 1
    BeforeDamageTaken,
    HealthChanged,
    HealthLost,
    RageBegins,
    RageTicks,
    RageEnds,
    CompanionRages,  // for a PlayerBoss: a player rages
    OwnerWalking,    // every fifth frame while the owner walks
    EachFifthFrame,
    EachSecond,
    EnemyKilled,
    BossAttackChosen,
    // The PlayerBoss's weapon comes down in a thunder attack, whether or not it hits. If there are
    // two players, TriggerContext::target is the one whom the boss does not attack, so that effects
    // can hit them too.
    BossAttackLands,
};

// The situation in which the owner attacks. For players, this is what their own client knows.
struct AttackContext {
    bool isBehindTarget = false;
    bool isTargetAtFullHealth = false;
    bool isRaging = false;
};

// Describes an event, such as a hit, that triggers effects of treasures. The effects can change
// some of the values.
struct TriggerContext {
    Character* target = nullptr;  // the fighter who was hit or killed; see also `BossAttackLands`
    AttackType type{};
    // Increased by effects of treasures: the chance of a critical hit if the event is
    // `CriticalChanceCalculated`, otherwise the damage of the hit.
    float bonusFraction = 0;
    std::int32_t damage = 0;  // only set for `DamageDealt`
    bool isHitAbsorbed = false;
    AttackContext attackContext{};
};

// The treasures of a player or of a PlayerBoss, and the values that they store. A player who
// reconnects gets the same state back.
struct TreasureState {
    std::vector<std::int32_t> treasureList;  // ids, in the order in which they were gained
    std::int32_t pickedPass = 0;  // index of the last room where the player has picked a treasure
    double walkDistance = 0;      // units that the player has walked, for treasures that need it
    // Ids of treasures and a number for each, such as a counter or a time. The treasure's effects
    // define what the number means.
    std::vector<std::pair<std::int32_t, double>> notes;
    RECORD(TreasureState, treasureList, pickedPass, walkDistance, notes)

    // Return or change the number that a treasure stores in `notes`; 0 if there is none.
    double GetNumberStoredByTreasure(std::int32_t id) const;
    void SetNumberStoredByTreasure(std::int32_t id, double value);
};

// The treasures of a player or of a PlayerBoss. The server adds them, and all peers have the same
// list. A PlayerBoss is a copy of a real player, who has chosen its treasures before the battle.
class Treasures final : public NetComponent {
public:
    // `object` must already have a Summons
    Treasures(Object& object, Character& fighter);
    void OnSpawn() override;
    void Update() override;

    // `id` is that of a treasure, or of the skill of a complete suit.
    bool OwnsTreasure(std::int32_t id) const;
    SuitInfo setBonusInfo;  // skill of the suit, if the owner wears a complete one

    static constexpr int offeredTreasureCount = 3;
    // Returns the treasures of which the player can pick one, once the room is cleared.
    std::vector<std::int32_t> GetTreasureOffer() const;
    // Sends the player's choice to the server. If the server refuses it, the offer appears again.
    void ChooseTreasure(std::int32_t id);

    // The following functions are called on the server. GrantTreasure adds a treasure without
    // counting it as the player's pick in this room.
    void GrantTreasure(std::int32_t id);
    void Restore(TreasureState saved) { state = std::move(saved); }
    void SendTreasuresTo(ClientId client) { RestoreTreasuresClientRpc.CallOnClient(client, state); }

    Event<std::int32_t> treasureGained;  // emitted on each peer
    Event<> changed;  // the list of treasures has changed: one was gained, or the list has arrived

    // returns what treasures add to the chance of a critical hit, as a fraction
    float GetCriticalBonus(const AttackContext& context);
    AttackType ModifyAttackType(AttackType type, const AttackContext& context);
    void OnAttackBegins(AttackType type) { Trigger(TreasureTrigger::AttackBegins, {.type = type}); }
    // for the server: returns all situations that the client can have seen when the player attacked
    std::vector<AttackContext> GetSituationsClientMayHaveSeen() const;
    // returns the factor for the damage of this type of attack, which treasures can change
    float GetDamageMultiplier(AttackType type) const;
    // for the server: returns the damage after the effects of treasures
    float ModifyDamage(const HitInfo& hit, float damage);
    // for the server: returns whether a treasure absorbs the hit
    bool TryAbsorbHit(TreasureTrigger trigger);
    void Trigger(TreasureTrigger trigger, TriggerContext context = {});

    // The following functions are for the effects of treasures. SetTreasureBonus replaces the
    // previous bonus of the same treasure.
    void SetTreasureBonus(std::int32_t id, const Bonus& bonus,
                          double expiresAt = std::numeric_limits<double>::infinity());
    void RemoveTreasureBonus(std::int32_t id);
    // Stores a treasure's number (see TreasureState::notes) on all peers. Needed if the appearance
    // of a fighter or an effect depends on the number.
    void SyncNumberStoredByTreasure(std::int32_t id, double value);
    bool IsBoss() const { return !player; }
    float ChooseForPlayerOrBoss(float playerValue, float bossValue) const {
        return player ? playerValue : bossValue;
    }
    Player* Companion() const;
    bool IsWalking() const;

    Character& fighter;
    Summons& summons;
    TreasureState state;

private:
    Player* const player;  // null for the PlayerBoss

    void ListenForFightEvents();
    void OnFightBegins();
    void RunEffects(TreasureTrigger trigger, TriggerContext& context);
    void ApplyTreasure(std::int32_t id);
    void RunGainEffects(std::int32_t id);
    void SetMountFromTreasures();
    void HandleTreasurePick(std::int32_t id);
    // Adds a treasure that the server has granted. `pickedPass`: see TreasureState.
    void FinalTreasure(std::int32_t id, std::int32_t pickedPass);
    void HandleState(TreasureState received);
    void HandleNumberStoredByTreasure(std::int32_t id, double value) {
        state.SetNumberStoredByTreasure(id, value);
    }
    void HandleTreasurePickRefusedByServer() { isAwaitingPickResponse = false; }

    ServerRpc<std::int32_t> TreasureServerRpc{*this, &Treasures::HandleTreasurePick};
    ClientRpc<std::int32_t, std::int32_t> TreasureClientRpc{*this, &Treasures::FinalTreasure};
    ClientRpc<> RefusePickClientRpc{*this, &Treasures::HandleTreasurePickRefusedByServer};
    ClientRpc<std::int32_t, double> SyncNumberStoredByTreasureClientRpc{
        *this, &Treasures::HandleNumberStoredByTreasure};
    ClientRpc<TreasureState> RestoreTreasuresClientRpc{*this, &Treasures::HandleState};

    bool isAwaitingPickResponse = false;  // the server has not answered the player's choice yet
    bool hasHealthChanged = false, hasLostHealth = false;
    double nextEachSecondTriggerAt = 0, rageStartedAt = 0, rageEndedAt = -100;
    std::size_t rageTickCount = 0;
};
