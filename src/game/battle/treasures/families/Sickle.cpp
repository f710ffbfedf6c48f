#include "game/battle/fighters/AttackType.h"
#include "game/battle/treasures/TreasureEffects.h"

static void HealByDamageDealt(Treasures& treasures, TriggerContext& hit) {
    static constexpr double healDelay = 0.2;  // seconds
    if (hit.type != AttackType::PETSICKLE || hit.target->IsSummonedEnemy()) return;
    const std::int32_t healAmount =
        std::max(ScaleRounded(hit.damage, treasures.OwnsTreasure(Harvest) ? 0.2f : 0.15f), 1);
    treasures.app.loop.Delay(treasures, healDelay, [&fighter = treasures.fighter, healAmount] {
        fighter.Heal(healAmount, fighter.net.Id());
    });
}

static void IncreaseDamageToDebuffed(Treasures&, TriggerContext& hit) {
    if (hit.type == AttackType::PETSICKLE && !hit.target->buffs.GetAllBuffs().empty())
        hit.bonusFraction += 0.9f;
}

static Task<> RunSickleSlash(Summon& slash) {
    const bool hasHit = co_await HitAllFoesAround(slash, 6, 0.1f, "normal8", AttackType::PETSICKLE);
    if (hasHit) slash.hitPauseRequested.Emit(0.3);
}

static constexpr NamedSummonScript summons[] = {{"SickleSlash", RunSickleSlash}};

static constexpr TreasureEffect rows[] = {
    {SmallSickle, TreasureTrigger::DamageDealt, HealByDamageDealt},
    {GoodMeal, {.HPMax = 0.25f}},
    {RightCut, TreasureTrigger::IndirectHit, IncreaseDamageToDebuffed},
    {Harvest, {.petAttackMultiplier = 0.5f}}};
extern constinit const TreasureFamily SickleFamily = {rows, summons};
