#pragma once
#include "engine/net/NetCall.h"
#include "engine/net/NetVariable.h"
#include "game/battle/fighters/Bonuses.h"
#include "game/battle/fighters/Hurt.h"
#include "game/data/SuitInfo.h"

class Player;
class Summons;

// When treasures act: on the server, and where it says so on the owner's client too.
enum class On {
    Gained,         // this very treasure
    RoomBegins,     // one with enemies
    Luck,           // how likely its next attack is critical; on its client too
    AttackChosen,   // what becomes of that attack; on its client too
    Hit,            // its own blade or staff lands
    OtherHit,       // a pet, or what it has summoned
    CriticalHit,    // any critical one, after these two
    Harmed,         // the damage of any of them is done
    HealthChanged,  // of its own, a frame ago
    HealthLost,
    RageBegins,
    RageTicks,
    RageEnds,
    CompanionRages,
    Walking,     // every fifth frame
    FifthFrame,  // of the battle, whatever it does
    EachSecond,
    EnemyFallen,  // by its hand
    Drawn,        // of the player boss: its next attack
    Swing,  // and that comes down, whether it hits or not; `other` is whom it is not meant for
};

// What its owner's client sees as it attacks.
struct Sight {
    bool isBehind = false;  // in its target's back
    bool isWhole = false;   // the target is
    bool isRaging = false;
};

// What has happened, as far as treasures care.
struct Occasion {
    Character* other = nullptr;  // whom it hits or has felled
    AttackType type{};
    float more = 0;           // what treasures add: to damage as a share, to luck as a chance
    std::int32_t damage = 0;  // that was done
    Sight sight{};
};

// What a player has found in a run, and all that it needs to go on. Who returns gets it back.
struct TreasureState {
    std::vector<std::int32_t> treasureList;  // ids, in the order in which they were gained
    std::int32_t pickedPass = 0;             // the last room whose offer was taken

    // Of single families
    std::int32_t countAttackThunder = 0, countAttackDevil = 0;
    std::int32_t countHitDarkKnight = 0, countSetBonusValkyria = 0;
    double moonlightAt = 0;  // when the next one can come
    float walkDistance = 0, walkDistance102 = 0, walkDistance107 = 0;
    bool hasUsedTreasure81 = false, hasUsedTreasure137 = false;
    bool hasBubble = false;
    double bubbleAt = 0;          // when the next one comes; 0: none does
    std::int32_t blockTimes = 0;  // blows that will cost it next to nothing
    RECORD(TreasureState, treasureList, pickedPass, countAttackThunder, countAttackDevil,
           countHitDarkKnight, countSetBonusValkyria, moonlightAt, walkDistance, walkDistance102,
           walkDistance107, hasUsedTreasure81, hasUsedTreasure137, hasBubble, bubbleAt, blockTimes)
};

// A player's treasures, the same list on all peers. The server gives them. The player boss has
// those of its record from the start.
class Treasures final : public NetPart {
public:
    // After its Summons.
    Treasures(Object& object, Character& fighter);
    void OnSpawn() override;
    void Update() override;

    bool Has(std::int32_t id) const;  // of suits, by the id of their skill
    SuitInfo setBonusInfo;            // of the suit that it wears whole

    static constexpr int offered = 3;
    // Those of which the player can pick one now that the room is cleared; else none. The way
    // out waits for it.
    std::vector<std::int32_t> Offer() const;
    // Its owner picks. A refusal brings the offer back.
    void Pick(std::int32_t id);

    // On the server
    void Grant(std::int32_t id);  // as if picked
    void Restore(TreasureState before);
    void SendTo(ClientId client) { RestoreTreasuresClientRpc.To(client, state); }

    Event<std::int32_t> gained;              // on each peer
    Event<> changed;                         // the list: by that, or as somebody returns
    NetVariable<bool> bubble{*this};         // takes the next blow
    NetVariable<std::int32_t> wings{*this};  // how much those of a suit have grown

    // Where a fight asks them
    float Luck(const Sight& sight);  // what is added to the chance of a critical blow
    AttackType Choose(AttackType drawn, const Sight& sight);
    void NoteAttack(AttackType type);             // on each peer, as it begins
    std::vector<Sight> PossibleSights() const;    // on the server: what its client may see
    float Multiplier(AttackType type) const;      // of blows whose strength is a treasure's
    float Count(const Blow& blow, float damage);  // on the server: what they make of it
    bool Absorbs();                               // on the server, before a blow lands on it
    bool Blocks();                                // and before it costs anything
    void Act(On on, Occasion moment = {});

    // For treasures: what they change of their holder, each in its own name.
    void Give(std::int32_t id, const Bonus& bonus, double until = Bonuses::always);
    void TakeBack(std::int32_t id);
    void SetBubble(bool isThere);
    bool IsBoss() const { return !player; }
    float Of(float players, float bosses) const { return player ? players : bosses; }
    Player* Companion() const;
    bool Walks() const;

    Character& fighter;
    Summons& summons;
    TreasureState state;

private:
    Player* const player;  // none for the player boss

    void WatchRoom();
    void Begin();
    void Run(On on, Occasion& moment);
    void Gain(std::int32_t id);
    void ActGained(std::int32_t id);
    void CountHoard();
    void Mount();
    void TakePick(std::int32_t id);
    void FinalTreasure(std::int32_t id, std::int32_t pickedPass);
    void TakeState(TreasureState now);
    void TakeRefusal() { isPicking = false; }

    ServerCall<std::int32_t> TreasureServerRpc{*this, &Treasures::TakePick};
    ClientCall<std::int32_t, std::int32_t> TreasureClientRpc{*this, &Treasures::FinalTreasure};
    ClientCall<> RefuseClientRpc{*this, &Treasures::TakeRefusal};
    ClientCall<TreasureState> RestoreTreasuresClientRpc{*this, &Treasures::TakeState};

    bool isPicking = false;  // the server has not answered yet
    bool hasHealthChanged = false, hasLostHealth = false;
    double secondAt = 0, ragedAt = 0, calmedAt = -100;
    std::size_t rageTicks = 0;  // of this rage
};
