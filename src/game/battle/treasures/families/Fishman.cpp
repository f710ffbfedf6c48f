#include "game/battle/fighters/HitAreas.h"
#include "game/battle/treasures/TreasureEffects.h"

// Each of these treasures gives the companion a permanent bonus, and the same bonus to the owner
// while both players are close together. The PlayerBoss has no companion, so it gets fixed bonuses.

static constexpr float together = 7.5f;

static Bonus BonusOf(std::int32_t id) {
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

// Gives the companion its bonus. This is repeated every second, because the companion may be
// disconnected when the treasure is gained.
template <std::int32_t id>
static void Share(Treasures& holder, TriggerContext&) {
    // used instead of a network id, which changes when a player reconnects
    static constexpr std::uint64_t ofFriend = 1;
    if (Player* companion = holder.Companion())
        companion->bonuses.Set({BonusSourceKind::Treasure, id, ofFriend}, BonusOf(id));
}

template <std::int32_t id>
static void StandTogether(Treasures& holder, TriggerContext& moment) {
    Share<id>(holder, moment);
    const Player* companion = holder.Companion();
    if (!companion || !holder.Has(FishmanFriend)) return;
    const glm::vec3 way = companion->GetNetworkPosition() - holder.fighter.GetNetworkPosition();
    if (InDistance(way, together))
        holder.SetBonus(id, BonusOf(id));
    else
        holder.ClearBonus(id);
}

using enum OwnerFilter;
static constexpr TreasureEffect rows[] = {
    {FishmanFriend, TreasureTrigger::Gained, Share<FishmanFriend>, Players},
    {FishmanFriend, TreasureTrigger::EachSecond, StandTogether<FishmanFriend>, Players},
    {FishmanBath, TreasureTrigger::Gained, Share<FishmanBath>, Players},
    {FishmanBath, TreasureTrigger::EachSecond, StandTogether<FishmanBath>, Players},
    {FishmanRun, TreasureTrigger::Gained, Share<FishmanRun>, Players},
    {FishmanRun, TreasureTrigger::EachSecond, StandTogether<FishmanRun>, Players},
    {FishmanDoctor, TreasureTrigger::Gained, Share<FishmanDoctor>, Players},
    {FishmanDoctor, TreasureTrigger::EachSecond, StandTogether<FishmanDoctor>, Players},
    {FishmanFriend, {}, {.defense = 0.1f}},
    {FishmanBath, {}, {.attackSpeed = 0.06f}},
    {FishmanRun, {}, {.speed = 0.3f}},
    {FishmanDoctor, {}, {.attack = 0.4f}}};
extern constinit const TreasureFamily FishmanFamily = {rows};
