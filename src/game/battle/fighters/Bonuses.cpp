#include "game/battle/fighters/Bonuses.h"

Bonus& Bonus::operator+=(const Bonus& other) {
    HPMax += other.HPMax;
    attack += other.attack;
    weapon += other.weapon;
    defense += other.defense;
    speed += other.speed;
    attackRange += other.attackRange;
    petAttackMultiplier += other.petAttackMultiplier;
    critical += other.critical;
    criticalEffect += other.criticalEffect;
    attackSpeed += other.attackSpeed;
    petAttackSpeed += other.petAttackSpeed;
    coin += other.coin;
    return *this;
}

void Bonuses::Set(const BonusSource& source, const Bonus& bonus, double until) {
    const Bonus before = Of(source);
    all[source] = {bonus, until};
    firstEnds = std::min(firstEnds, until);
    if (bonus != before) changed.Emit();
}

void Bonuses::Clear(const BonusSource& source) {
    if (all.erase(source) > 0) changed.Emit();
}

void Bonuses::Expire(double now) {
    if (now < firstEnds) return;
    const auto isOver = [now](const auto& held) { return held.second.until <= now; };
    const bool hasChanged = std::erase_if(all, isOver) > 0;
    firstEnds = always;
    for (const auto& [source, held] : all) firstEnds = std::min(firstEnds, held.until);
    if (hasChanged) changed.Emit();
}

void Bonuses::Restore(All held) {
    all = std::move(held);
    firstEnds = 0;
}

Bonus Bonuses::Of(const BonusSource& source) const {
    const auto found = all.find(source);
    return found == all.end() ? Bonus() : found->second.bonus;
}

Bonus Bonuses::Sum() const {
    Bonus sum;
    for (const auto& [source, held] : all) sum += held.bonus;
    return sum;
}
