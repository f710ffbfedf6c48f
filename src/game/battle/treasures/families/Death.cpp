#include "game/battle/fighters/AttackType.h"
#include "game/battle/treasures/TreasureEffects.h"

// Costs the owner 5 % of its maximum health, but never kills it.
static void ReduceOwnerHealth(Treasures& treasures, TriggerContext&) {
    Character& fighter = treasures.fighter;
    const std::int32_t healthCost = fighter.attribute.final.HPMax / 20;
    fighter.TakeDamage(std::max(std::min(healthCost, fighter.hpState.Get().hp - 1), 0),
                       fighter.net.Id());
}

static void WeakenAllFighters(Treasures& treasures, TriggerContext&) {
    Character& fighter = treasures.fighter;
    const std::vector<Character*> foes = GetFoes(fighter);
    if (!foes.empty()) fighter.buffs.Add(BuffNameType::DEFENSEDOWN, 1, *foes.front());
    for (Character* foe : foes) foe->buffs.Add(BuffNameType::DEFENSEDOWN, 1, fighter);
}

static Task<> RunDeathWave(Summon& wave) {
    co_await HitAllFoesAround(wave, 8, 0.2f, "water5", AttackType::PETDEATH);
}

static constexpr NamedSummonScript summons[] = {{"DeathWave", RunDeathWave}};

static constexpr TreasureEffect rows[] = {
    {YoungDeath, TreasureTrigger::TreasureGained, ReduceOwnerHealth},
    {Countdown, TreasureTrigger::RoomBegins, WeakenAllFighters},
    {Overtime, TreasureTrigger::TreasureGained, ReduceOwnerHealth},
    {Overtime, {.petAttackSpeed = 0.25f}, {.petAttackSpeed = 0.06f}},
    {YearsEnd, TreasureTrigger::TreasureGained, ReduceOwnerHealth},
    {YearsEnd, {.attack = 0.15f, .petAttackMultiplier = 0.5f}}};
extern constinit const TreasureFamily DeathFamily = {rows, summons};
