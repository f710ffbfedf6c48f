#include "game/battle/treasures/TreasureEffects.h"

// Returns the step of the combo that this attack is, from 1 to 3, or 0 for other attacks.
static int StepOf(AttackType type) {
    for (const AttackType first : {AttackType::DEVIL1, AttackType::RANGEDEVIL1}) {
        const int step = static_cast<int>(type) - static_cast<int>(first) + 1;
        if (step >= 1 && step <= 3) return step;
    }
    return 0;
}

static void Remember(Treasures& holder, TriggerContext& attack) {
    if (const int step = StepOf(attack.type)) holder.state.SetValue(DevilDance, step);
}

static void StartAnew(Treasures& holder, TriggerContext&) { holder.state.SetValue(DevilDance, 0); }

// During a rage, normal attacks become the steps of a combo.
static void Combine(Treasures& holder, TriggerContext& attack) {
    if (!TraitsOf(attack.type).normal || !attack.attackContext.isRaging) return;
    const int last = static_cast<int>(holder.state.GetValue(DevilDance));
    const int step = last % (holder.Has(ThirdHorn) ? 3 : 2);
    const AttackType first =
        attack.type == AttackType::RANGE ? AttackType::RANGEDEVIL1 : AttackType::DEVIL1;
    attack.type = static_cast<AttackType>(static_cast<int>(first) + step);
}

static void BreakArmour(Treasures& holder, TriggerContext& hit) {
    if (StepOf(hit.type) > 0) hit.target->buffs.Add(BuffNameType::DEFENSEDOWN, 1, holder.fighter);
}

static void Enrage(Treasures& holder, TriggerContext&) { holder.fighter.rage.Gain(100); }

static float StepStrength(const Treasures& holder) { return holder.Has(DevilKing) ? 1.7f : 1.4f; }
static float LastStrength(const Treasures& holder) { return holder.Has(DevilKing) ? 2.15f : 1.4f; }

static constexpr DamageMultiplier blows[] = {
    {AttackType::DEVIL1, StepStrength},      {AttackType::DEVIL2, StepStrength},
    {AttackType::DEVIL3, LastStrength},      {AttackType::RANGEDEVIL1, StepStrength},
    {AttackType::RANGEDEVIL2, StepStrength}, {AttackType::RANGEDEVIL3, LastStrength}};

static constexpr TreasureEffect rows[] = {
    {DevilDance, TreasureTrigger::AttackChosen, Combine},
    {BadMorning, TreasureTrigger::RoomBegins, Enrage},
    {ThirdHorn, TreasureTrigger::Hit, BreakArmour},
    {anyTreasure, TreasureTrigger::AttackBegins, Remember},
    {anyTreasure, TreasureTrigger::RageBeginsOnPeer, StartAnew}};
extern constinit const TreasureFamily DevilFamily = {.rows = rows, .multipliers = blows};
