#include "game/battle/fighters/AttackType.h"
#include "game/battle/treasures/TreasureEffects.h"

// Returns the step of the combo that this attack is, from 1 to 3, or 0 for other attacks.
static int GetComboStep(AttackType type) {
    for (const AttackType first : {AttackType::DEVIL1, AttackType::RANGEDEVIL1}) {
        const int step = static_cast<int>(type) - static_cast<int>(first) + 1;
        if (step >= 1 && step <= 3) return step;
    }
    return 0;
}

static void SaveComboStep(Treasures& treasures, TriggerContext& attack) {
    if (const int step = GetComboStep(attack.type))
        treasures.state.SetNumberStoredByTreasure(DevilDance, step);
}

static void ResetCombo(Treasures& treasures, TriggerContext&) {
    treasures.state.SetNumberStoredByTreasure(DevilDance, 0);
}

// During a rage, normal attacks become the steps of a combo.
static void ReplaceAttackWithNextComboStep(Treasures& treasures, TriggerContext& attack) {
    if (!GetAttackTraits(attack.type).isNormalAttack || !attack.attackContext.isRaging) return;
    const int lastStep = static_cast<int>(treasures.state.GetNumberStoredByTreasure(DevilDance));
    const int step = lastStep % (treasures.OwnsTreasure(ThirdHorn) ? 3 : 2);
    const AttackType first =
        attack.type == AttackType::RANGE ? AttackType::RANGEDEVIL1 : AttackType::DEVIL1;
    attack.type = static_cast<AttackType>(static_cast<int>(first) + step);
}

static void ReduceTargetDefense(Treasures& treasures, TriggerContext& hit) {
    if (GetComboStep(hit.type) > 0)
        hit.target->buffs.Add(BuffNameType::DEFENSEDOWN, 1, treasures.fighter);
}

static void FillRage(Treasures& treasures, TriggerContext&) {
    treasures.fighter.rage.AddRagePoints(100);
}

static float GetComboStepDamageMultiplier(const Treasures& treasures) {
    return treasures.OwnsTreasure(DevilKing) ? 1.7f : 1.4f;
}
static float GetLastComboStepDamageMultiplier(const Treasures& treasures) {
    return treasures.OwnsTreasure(DevilKing) ? 2.15f : 1.4f;
}

static constexpr DamageMultiplier damageMultipliers[] = {
    {AttackType::DEVIL1, GetComboStepDamageMultiplier},
    {AttackType::DEVIL2, GetComboStepDamageMultiplier},
    {AttackType::DEVIL3, GetLastComboStepDamageMultiplier},
    {AttackType::RANGEDEVIL1, GetComboStepDamageMultiplier},
    {AttackType::RANGEDEVIL2, GetComboStepDamageMultiplier},
    {AttackType::RANGEDEVIL3, GetLastComboStepDamageMultiplier}};

static constexpr TreasureEffect rows[] = {
    {DevilDance, TreasureTrigger::AttackTypeChosen, ReplaceAttackWithNextComboStep},
    {BadMorning, TreasureTrigger::RoomBegins, FillRage},
    {ThirdHorn, TreasureTrigger::Hit, ReduceTargetDefense},
    {anyTreasure, TreasureTrigger::AttackBegins, SaveComboStep},
    {anyTreasure, TreasureTrigger::RageBeginsOnPeer, ResetCombo}};
extern constinit const TreasureFamily DevilFamily = {.rows = rows,
                                                     .multipliers = damageMultipliers};
