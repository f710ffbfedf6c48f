#include "game/battle/treasures/TreasureEffects.h"

static void AddRageSpeedBonus(Treasures& treasures, TriggerContext&) {
    treasures.SetTreasureBonus(RipeBanana,
                               {.attackSpeed = treasures.ChooseForPlayerOrBoss(0.4f, 0.12f)});
}

static void SlowAllFoes(Treasures& treasures, TriggerContext&) {
    ForEachFoeOfOwner(treasures, [&](Character& foe) {
        foe.buffs.Add(BuffNameType::SPEEDDOWN, 1, treasures.fighter);
    });
}

static void UpdateBonusPerTreasure(Treasures& treasures, TriggerContext&) {
    const auto treasureCount = static_cast<float>(treasures.state.treasureList.size());
    treasures.SetTreasureBonus(GoldenBanana, {.attackSpeed = treasures.ChooseForPlayerOrBoss(
                                                  0.04f * treasureCount, 0.07f)});
}

static constexpr TreasureEffect rows[] = {
    {BananaFriend, {.attackSpeed = 0.15f}, {.attackSpeed = 0.05f}},
    {RipeBanana, TreasureTrigger::RageBegins, AddRageSpeedBonus, TriggerOrder::Last},
    {RipeBanana, TreasureTrigger::RageEnds, ClearTreasureBonus<RipeBanana>, TriggerOrder::Last},
    {BananaPeel, TreasureTrigger::RoomBegins, SlowAllFoes},
    {GoldenBanana, TreasureTrigger::AnyTreasureGained, UpdateBonusPerTreasure}};
extern constinit const TreasureFamily BananaFamily = {rows};
