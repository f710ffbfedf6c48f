#include "game/battle/fighters/HitAreas.h"
#include "game/battle/treasures/Moments.h"

// Two friends: each of these strengthens the companion for good, and the holder while they stand
// together. The player boss has no friend: it is strong by itself.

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

// The companion may be away when it is gained.
template <std::int32_t id>
static void Share(Treasures& holder, TriggerContext&) {
    static constexpr std::uint64_t ofFriend = 1;  // who returns has another network id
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
