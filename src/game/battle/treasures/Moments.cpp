#include "game/battle/treasures/Moments.h"

#include <algorithm>
#include <map>

static std::span<const Treasure* const> RowsAt(On on) {
    static const auto all = [] {
        std::map<On, std::vector<const Treasure*>> all;
        for (const Family* family : families)
            for (const Treasure& row : family->rows) all[row.on].push_back(&row);
        for (auto& [moment, rows] : all)
            std::ranges::stable_sort(
                rows, {}, [](const Treasure* row) { return std::pair(row->turn, row->id); });
        return all;
    }();
    const auto rows = all.find(on);
    if (rows == all.end()) return {};
    return rows->second;
}

SummonScript FindScript(std::string_view name) {
    for (const Family* family : families)
        for (const NamedScript& summon : family->summons)
            if (summon.name == name) return summon.script;
    return nullptr;
}

static bool IsFor(const Treasure& row, const Treasures& holder) {
    return row.whose == Whose::All || (row.whose == Whose::Boss) == holder.IsBoss();
}

void Treasures::Run(On on, Occasion& moment) {
    for (const Treasure* row : RowsAt(on))
        if ((row->id == anybody || Has(row->id)) && IsFor(*row, *this)) row->act(*this, moment);
}

void Treasures::Act(On on, Occasion moment) {
    moment.type = OfPlayers(moment.type);
    Run(on, moment);
}

bool Treasures::Takes(On on) {
    Occasion blow;
    Run(on, blow);
    return blow.isTaken;
}

float Treasures::Luck(const Sight& sight) {
    Occasion moment{.sight = sight};
    Run(On::Luck, moment);
    return moment.more;
}

AttackType Treasures::Choose(AttackType drawn, const Sight& sight) {
    Occasion moment{.type = drawn, .sight = sight};
    Run(On::AttackChosen, moment);
    return moment.type;
}

float Treasures::Count(const Blow& blow, float damage) {
    const AttackTraits traits = TraitsOf(blow.type);
    Occasion moment{.other = &blow.defender, .type = OfPlayers(blow.type)};
    Run(traits.blade || traits.staff ? On::Hit : On::OtherHit, moment);
    if (traits.critical) Run(On::CriticalHit, moment);
    return damage * (1 + moment.more);
}

float Treasures::Multiplier(AttackType type) const {
    for (const Family* family : families)
        for (const FamilyBlow& blow : family->blows)
            if (blow.type == OfPlayers(type)) return blow.multiplier(*this);
    return player ? TraitsOf(type).multiplier : 1;
}

// What a treasure gives adds up, should it be gained twice.
void Treasures::Gain(std::int32_t id) {
    for (const Treasure* row : RowsAt(On::Gained)) {
        if (row->id != id || row->act) continue;
        Bonus bonus = fighter.bonuses.Of({Source::Treasure, id});
        Give(id, bonus += player ? row->bonus : row->bosses);
    }
    if (player) ActGained(id);
    Act(On::AnyGained);
}

void Treasures::ActGained(std::int32_t id) {
    Occasion moment;
    for (const Treasure* row : RowsAt(On::Gained))
        if (row->id == id && row->act && IsFor(*row, *this)) row->act(*this, moment);
}
