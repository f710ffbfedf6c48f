#include "game/battle/treasures/Moments.h"

static constexpr int everyThird = 3;

static void Strike(Treasures& holder, Character& enemy) {
    holder.player.summons.Call("ThunderVFX", enemy.PublishedPlace(), &enemy);
}

static void StrikeAll(Treasures& holder, Occasion&) {
    EachEnemy(holder, [&](Character& enemy) { Strike(holder, enemy); });
}

// A plain attack only: others count, and the next plain one has its turn.
static void Charge(Treasures& holder, Occasion& attack) {
    if (!TraitsOf(attack.type).normal || holder.state.countAttackThunder + 1 < everyThird) return;
    attack.type =
        attack.type == AttackType::RANGE ? AttackType::RANGETHUNDER : AttackType::THUNDERDUAL;
}

// The bolt follows the blow, to whom that was meant for.
static void Discharge(Treasures& holder, Occasion& hit) {
    const bool isCharged =
        hit.type == AttackType::THUNDERDUAL || hit.type == AttackType::RANGETHUNDER;
    if (isCharged && hit.other->net.Id() == holder.player.targetNetId) Strike(holder, *hit.other);
}

static constexpr Treasure rows[] = {
    {70, On::AttackChosen, Charge}, {70, On::Hit, Discharge}, {71, On::RoomBegins, StrikeAll}};
constinit const Family thunder = rows;
