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

void Bonuses::Set(const BonusSource& source, const Bonus& bonus, double expiresAt) {
    const Bonus previous = GetBonus(source);
    bonuses[source] = {bonus, expiresAt};
    nextExpiryAt = std::min(nextExpiryAt, expiresAt);
    if (bonus != previous) changed.Emit();
}

void Bonuses::Clear(const BonusSource& source) {
    if (bonuses.erase(source) > 0) changed.Emit();
}

void Bonuses::RemoveExpiredBonuses(double now) {
    if (now < nextExpiryAt) return;
    const auto hasExpired = [now](const auto& entry) { return entry.second.expiresAt <= now; };
    const bool hasChanged = std::erase_if(bonuses, hasExpired) > 0;
    nextExpiryAt = neverExpires;
    for (const auto& [source, timedBonus] : bonuses)
        nextExpiryAt = std::min(nextExpiryAt, timedBonus.expiresAt);
    if (hasChanged) changed.Emit();
}

void Bonuses::Restore(BonusMap saved) {
    bonuses = std::move(saved);
    nextExpiryAt = 0;
}

Bonus Bonuses::GetBonus(const BonusSource& source) const {
    const auto found = bonuses.find(source);
    return found == bonuses.end() ? Bonus() : found->second.bonus;
}

Bonus Bonuses::GetTotalBonus() const {
    Bonus sum;
    for (const auto& [source, timedBonus] : bonuses) sum += timedBonus.bonus;
    return sum;
}
