#include "game/battle/treasures/TreasureEffects.h"

static void Hurry(Treasures& holder, TriggerContext&) {
    holder.SetBonus(RipeBanana, {.attackSpeed = holder.PickByOwner(0.4f, 0.12f)});
}

static void SlowAll(Treasures& holder, TriggerContext&) {
    EachFoe(holder,
            [&](Character& foe) { foe.buffs.Add(BuffNameType::SPEEDDOWN, 1, holder.fighter); });
}

// Players get a bonus for each treasure that they have, including earlier ones; the PlayerBoss gets
// a fixed one.
static void CountHoard(Treasures& holder, TriggerContext&) {
    const auto held = static_cast<float>(holder.state.treasureList.size());
    holder.SetBonus(GoldenBanana, {.attackSpeed = holder.PickByOwner(0.04f * held, 0.07f)});
}

static constexpr TreasureEffect rows[] = {
    {BananaFriend, {.attackSpeed = 0.15f}, {.attackSpeed = 0.05f}},
    {RipeBanana, TreasureTrigger::RageBegins, Hurry, TriggerOrder::Last},
    {RipeBanana, TreasureTrigger::RageEnds, TakeBack<RipeBanana>, TriggerOrder::Last},
    {BananaPeel, TreasureTrigger::RoomBegins, SlowAll},
    {GoldenBanana, TreasureTrigger::AnyGained, CountHoard}};
extern constinit const TreasureFamily BananaFamily = {rows};
