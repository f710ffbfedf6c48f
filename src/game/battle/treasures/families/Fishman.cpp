#include "game/battle/fighters/HitAreas.h"
#include "game/battle/treasures/TreasureEffects.h"

// Each of these treasures gives the companion a permanent bonus, and the same bonus to the owner
// while both players are close together. The PlayerBoss has no companion, so it gets fixed bonuses.

static constexpr float closeDistance = 7.5f;

static Bonus GetBonusOfTreasure(std::int32_t id) {
    switch (id) {
        case FishmanFriend:
            return {.defense = 0.15f};
        case FishmanBath:
            return {.attackSpeed = 0.15f};
        case FishmanRun:
            return {.speed = 0.15f};
        default:
            return {.attack = 0.15f};
    }
}

// Gives the bonus of the owner's treasure to the owner's companion. This is repeated every second,
// because the companion may be disconnected when the treasure is gained.
template <std::int32_t id>
static void GiveBonusToCompanion(Treasures& treasures, TriggerContext&) {
    // Marks a bonus that comes from the other player's treasure, not from the fighter's own. The
    // other player's network id would not do: it changes when they reconnect.
    static constexpr std::uint64_t companionSource = 1;
    if (Player* companion = treasures.Companion())
        companion->bonuses.Set({BonusSourceKind::Treasure, id, companionSource},
                               GetBonusOfTreasure(id));
}

template <std::int32_t id>
static void UpdateBonusForBothPlayers(Treasures& treasures, TriggerContext& context) {
    GiveBonusToCompanion<id>(treasures, context);
    const Player* companion = treasures.Companion();
    if (!companion || !treasures.OwnsTreasure(FishmanFriend)) return;
    const glm::vec3 offset =
        companion->GetNetworkPosition() - treasures.fighter.GetNetworkPosition();
    if (IsWithinDistance(offset, closeDistance))
        treasures.SetTreasureBonus(id, GetBonusOfTreasure(id));
    else
        treasures.RemoveTreasureBonus(id);
}

using enum OwnerFilter;
static constexpr TreasureEffect rows[] = {
    {FishmanFriend, TreasureTrigger::TreasureGained, GiveBonusToCompanion<FishmanFriend>, Players},
    {FishmanFriend, TreasureTrigger::EachSecond, UpdateBonusForBothPlayers<FishmanFriend>, Players},
    {FishmanBath, TreasureTrigger::TreasureGained, GiveBonusToCompanion<FishmanBath>, Players},
    {FishmanBath, TreasureTrigger::EachSecond, UpdateBonusForBothPlayers<FishmanBath>, Players},
    {FishmanRun, TreasureTrigger::TreasureGained, GiveBonusToCompanion<FishmanRun>, Players},
    {FishmanRun, TreasureTrigger::EachSecond, UpdateBonusForBothPlayers<FishmanRun>, Players},
    {FishmanDoctor, TreasureTrigger::TreasureGained, GiveBonusToCompanion<FishmanDoctor>, Players},
    {FishmanDoctor, TreasureTrigger::EachSecond, UpdateBonusForBothPlayers<FishmanDoctor>, Players},
    {FishmanFriend, {}, {.defense = 0.1f}},
    {FishmanBath, {}, {.attackSpeed = 0.06f}},
    {FishmanRun, {}, {.speed = 0.3f}},
    {FishmanDoctor, {}, {.attack = 0.4f}}};
extern constinit const TreasureFamily FishmanFamily = {rows};
