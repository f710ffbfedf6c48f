#pragma once
#include "engine/net/NetCall.h"
#include "game/battle/fighters/Bonuses.h"
#include "game/battle/fighters/Hurt.h"
#include "game/data/SuitInfo.h"

class Player;
class Summons;

// When treasures act: on the server, and where it says so on the owner's client too.
enum class On {
    Gained,         // this very treasure
    AnyGained,      // this one or another
    RoomBegins,     // one with enemies
    AttackBegins,   // its own, of any kind; on each peer
    RageShows,      // as it begins; on each peer
    Luck,           // how likely its next attack is critical; on its client too
    AttackChosen,   // what becomes of that attack; on its client too
    Hit,            // its own blade or staff lands
    OtherHit,       // a pet, or what it has summoned
    CriticalHit,    // any critical one, after these two
    Harmed,         // the damage of any of them is done
    Struck,         // a blow or a trap is about to reach it; who takes that, saves it
    Wounded,        // that costs it health; who takes it, saves nearly all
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
    bool isTaken = false;     // by a treasure, in its holder's place
    Sight sight{};
};

// What a player has found in a run, and all that it needs to go on. Who returns gets it back.
struct TreasureState {
    std::vector<std::int32_t> treasureList;  // ids, in the order in which they were gained
    std::int32_t pickedPass = 0;             // the last room whose offer was taken
    double walkDistance = 0;
    std::vector<std::pair<std::int32_t, double>> notes;  // what single treasures keep in mind
    RECORD(TreasureState, treasureList, pickedPass, walkDistance, notes)

    double Note(std::int32_t id) const;  // 0 at first; its family says what it means
    void Note(std::int32_t id, double note);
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
    void Restore(TreasureState before) { state = std::move(before); }
    void SendTo(ClientId client) { RestoreTreasuresClientRpc.To(client, state); }

    Event<std::int32_t> gained;  // on each peer
    Event<> changed;             // the list: by that, or as somebody returns

    // Where a fight asks them
    float Luck(const Sight& sight);  // what is added to the chance of a critical blow
    AttackType Choose(AttackType drawn, const Sight& sight);
    void NoteAttack(AttackType type) { Act(On::AttackBegins, {.type = type}); }
    std::vector<Sight> PossibleSights() const;    // on the server: what its client may see
    float Multiplier(AttackType type) const;      // of blows whose strength is a treasure's
    float Count(const Blow& blow, float damage);  // on the server: what they make of it
    bool Takes(On on);                            // on the server: whether one takes a blow
    void Act(On on, Occasion moment = {});

    // For treasures: what they change of their holder, each in its own name.
    void Give(std::int32_t id, const Bonus& bonus, double until = Bonuses::always);
    void TakeBack(std::int32_t id);
    void Show(std::int32_t id, double note);  // what its looks follow on each peer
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
    void Mount();
    void TakePick(std::int32_t id);
    void FinalTreasure(std::int32_t id, std::int32_t pickedPass);
    void TakeState(TreasureState now);
    void TakeNote(std::int32_t id, double note) { state.Note(id, note); }
    void TakeRefusal() { isPicking = false; }

    ServerCall<std::int32_t> TreasureServerRpc{*this, &Treasures::TakePick};
    ClientCall<std::int32_t, std::int32_t> TreasureClientRpc{*this, &Treasures::FinalTreasure};
    ClientCall<> RefuseClientRpc{*this, &Treasures::TakeRefusal};
    ClientCall<std::int32_t, double> NoteClientRpc{*this, &Treasures::TakeNote};
    ClientCall<TreasureState> RestoreTreasuresClientRpc{*this, &Treasures::TakeState};

    bool isPicking = false;  // the server has not answered yet
    bool hasHealthChanged = false, hasLostHealth = false;
    double secondAt = 0, ragedAt = 0, calmedAt = -100;
    std::size_t rageTicks = 0;  // of this rage
};
