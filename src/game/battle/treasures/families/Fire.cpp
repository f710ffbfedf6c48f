#include "game/battle/treasures/TreasureEffects.h"

static void BurnTarget(Treasures& treasures, TriggerContext& hit) {
    const float attackFraction = treasures.OwnsTreasure(Bonfire) ? 0.035f : 0.02f;
    const std::int32_t minStrength = treasures.IsBoss() ? 1 : 0;
    const std::int32_t burnStrength =
        ScaleRounded(treasures.fighter.attribute.final.attack, attackFraction);
    hit.target->buffs.Add(BuffNameType::FIRE, std::max(burnStrength, minStrength),
                          treasures.fighter);
}

static void IncreaseDamageToBurning(Treasures&, TriggerContext& hit) {
    if (hit.target->buffs.Find(BuffNameType::FIRE)) hit.bonusFraction += 0.3f;
}

// Each hit increases the attack speed, up to four times. The bonus ends when the owner walks.
static void IncreaseAttackSpeed(Treasures& treasures, TriggerContext&) {
    const float currentBonus =
        treasures.fighter.bonuses.GetBonus({BonusSourceKind::Treasure, Wildfire}).attackSpeed;
    const float step = treasures.ChooseForPlayerOrBoss(0.3f, 0.12f);
    if (currentBonus < 3.5f * step)
        treasures.SetTreasureBonus(Wildfire, {.attackSpeed = currentBonus + step});
}

static constexpr TreasureEffect rows[] = {
    {HandWarmer, TreasureTrigger::Hit, BurnTarget},
    {HotIron, TreasureTrigger::Hit, IncreaseDamageToBurning, TriggerOrder::First},
    {Wildfire, TreasureTrigger::Hit, IncreaseAttackSpeed, TriggerOrder::Late},
    {Wildfire, TreasureTrigger::OwnerWalking, ClearTreasureBonus<Wildfire>}};
extern constinit const TreasureFamily FireFamily = {rows};
