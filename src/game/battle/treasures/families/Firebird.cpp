#include "game/battle/fighters/HitAreas.h"
#include "game/battle/treasures/TreasureEffects.h"

// Adds charges. Each of them absorbs nearly all damage of one hit.
static void AddShieldCharges(Treasures& treasures, TriggerContext&) {
    const int addedCharges = treasures.IsBoss() ? 2 : 1;
    if (treasures.OwnsTreasure(AngryTurkey))
        treasures.state.SetNumberStoredByTreasure(
            ThickSkin, treasures.state.GetNumberStoredByTreasure(ThickSkin) + addedCharges);
}

static void UseShieldCharge(Treasures& treasures, TriggerContext& hit) {
    const double charges = treasures.state.GetNumberStoredByTreasure(ThickSkin);
    hit.isHitAbsorbed = charges > 0;
    if (hit.isHitAbsorbed) treasures.state.SetNumberStoredByTreasure(ThickSkin, charges - 1);
}

static void SpawnFireBreath(Treasures& treasures, TriggerContext&) {
    if (treasures.fighter.IsDead()) return;
    treasures.summons.Spawn("FireBirdBreath", treasures.fighter.GetNetworkPosition());
}

static void UpdateLowHealthBonus(Treasures& treasures, TriggerContext&) {
    treasures.SetTreasureBonus(Stubbornness,
                               {.attack = 0.55f * (1 - GetHealthFraction(treasures.fighter))});
}

// Heals the owner completely, once, when it is nearly dead, and makes it burn.
static void HealOnceNearDeath(Treasures& treasures, TriggerContext&) {
    static constexpr double bonusSeconds = 12;
    Character& fighter = treasures.fighter;
    const std::vector<Character*> foes = GetFoes(fighter);
    if (treasures.state.GetNumberStoredByTreasure(FailedPhoenix) ||
        GetHealthFraction(fighter) > treasures.ChooseForPlayerOrBoss(0.15f, 0.12f))
        return;
    if (foes.empty() || fighter.buffs.Find(BuffNameType::FIREBIRD)) return;
    treasures.state.SetNumberStoredByTreasure(FailedPhoenix, true);
    const std::int32_t maxHealth = fighter.attribute.final.HPMax;
    // `burnStrength` is 100 times the strength of the fire; the division below rounds up.
    const std::int64_t burnStrength = std::int64_t(maxHealth) * (treasures.IsBoss() ? 21 : 17);
    fighter.Heal(maxHealth, fighter.net.Id());
    fighter.buffs.Add(BuffNameType::FIRE, static_cast<std::int32_t>((burnStrength + 99) / 100),
                      *foes[0]);
    if (treasures.IsBoss()) fighter.buffs.Add(BuffNameType::FIREBIRD, 1, *foes[0]);
    treasures.SetTreasureBonus(
        FailedPhoenix, {.speed = 999, .attackSpeed = treasures.ChooseForPlayerOrBoss(1.2f, 0.4f)},
        treasures.app.loop.clock.time + bonusSeconds);
}

// A cone of fire. It is stronger if the owner has more defence.
static Task<> RunFireBirdBreath(Summon& breath) {
    static constexpr float angle = 100;
    breath.size = breath.ChooseForPlayerOrBoss(1, 1.5f);
    const float reach = 10 * breath.size;
    breath.dangerAreas = {{HitArea::Sector, reach, angle}};
    breath.firstHitTime = 1;
    breath.soundRequested.Emit("dark2");
    for (; breath.GetAge() < 0.5; co_await NextFrame(breath.app.loop)) {
        breath.transform.position = breath.owner->transform.WorldPosition();
        breath.transform.SetYaw(breath.owner->transform.Yaw());
    }
    breath.soundRequested.Emit("fire7");
    co_await breath.Wait(0.5);
    const int extraDefense = breath.owner->attribute.final.defense - 100;
    for (Character* foe : breath.FindFoes(reach))
        if (IsInSector(breath.transform, *foe, angle, reach))
            breath.ApplyDebuff(*foe, BuffNameType::FIRE,
                               std::max(RoundToDecimals(extraDefense * 0.6), 10));
}

static constexpr NamedSummonScript summons[] = {{"FireBirdBreath", RunFireBirdBreath}};

static constexpr TreasureEffect rows[] = {
    {AngryTurkey, TreasureTrigger::RageBegins, SpawnFireBreath},
    {AngryTurkey, TreasureTrigger::RageEnds, SpawnFireBreath},
    {Stubbornness, TreasureTrigger::TreasureGained, UpdateLowHealthBonus},
    {Stubbornness, TreasureTrigger::HealthChanged, UpdateLowHealthBonus},
    {ThickSkin, TreasureTrigger::RageBegins, AddShieldCharges},
    {ThickSkin, TreasureTrigger::RageEnds, AddShieldCharges},
    {ThickSkin, TreasureTrigger::BeforeDamageTaken, UseShieldCharge},
    {FailedPhoenix, TreasureTrigger::TreasureGained, HealOnceNearDeath},
    {FailedPhoenix, TreasureTrigger::HealthLost, HealOnceNearDeath}};
extern constinit const TreasureFamily FirebirdFamily = {rows, summons};
