#include "game/battle/treasures/TreasureEffects.h"

static void Reap(Treasures& holder, TriggerContext& hit) {
    static constexpr double arrivesAfter = 0.2;  // seconds
    if (hit.type != AttackType::PETSICKLE || hit.target->IsBrood()) return;
    const std::int32_t won =
        std::max(ScaleRounded(hit.damage, holder.Has(Harvest) ? 0.2f : 0.15f), 1);
    holder.app.loop.Delay(holder, arrivesAfter, [&fighter = holder.fighter, won] {
        fighter.Heal(won, fighter.net.Id());
    });
}

static void HurtHindered(Treasures&, TriggerContext& hit) {
    if (hit.type == AttackType::PETSICKLE && !hit.target->buffs.List().empty())
        hit.modifier += 0.9f;
}

static Task<> SickleSlash(Summon& slash) {
    const bool hasHit = co_await HitAllAround(slash, 6, 0.1f, "normal8", AttackType::PETSICKLE);
    if (hasHit) slash.hitPaused.Emit(0.3);
}

static constexpr NamedScript summons[] = {{"SickleSlash", SickleSlash}};

static constexpr TreasureEffect rows[] = {{SmallSickle, TreasureTrigger::DamageDealt, Reap},
                                          {GoodMeal, {.HPMax = 0.25f}},
                                          {RightCut, TreasureTrigger::IndirectHit, HurtHindered},
                                          {Harvest, {.petAttackMultiplier = 0.5f}}};
extern constinit const TreasureFamily SickleFamily = {rows, summons};
