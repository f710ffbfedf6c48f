#include "game/battle/treasures/Moments.h"

static void Reap(Treasures& holder, Occasion& hit) {
    static constexpr double arrivesAfter = 0.2;  // seconds
    if (hit.type != AttackType::PETSICKLE || hit.other->IsBrood()) return;
    const std::int32_t won = std::max(ShareOf(hit.damage, holder.Has(Harvest) ? 0.2f : 0.15f), 1);
    holder.app.loop.Delay(holder, arrivesAfter, [&fighter = holder.fighter, won] {
        fighter.Heal(won, fighter.net.Id());
    });
}

static void HurtHindered(Treasures&, Occasion& hit) {
    if (hit.type == AttackType::PETSICKLE && !hit.other->buffs.List().empty()) hit.more += 0.9f;
}

static Task<> SickleSlash(Summon& slash) {
    const bool hasHit = co_await StrikeRound(slash, 6, 0.1f, "normal8", AttackType::PETSICKLE);
    if (hasHit) slash.holds.Emit(0.3);
}

static constexpr NamedScript summons[] = {{"SickleSlash", SickleSlash}};

static constexpr Treasure rows[] = {{SmallSickle, On::Harmed, Reap},
                                    {GoodMeal, {.HPMax = 0.25f}},
                                    {RightCut, On::OtherHit, HurtHindered},
                                    {Harvest, {.petAttackMultiplier = 0.5f}}};
extern constinit const Family SickleFamily = {rows, summons};
