#include "game/battle/treasures/Moments.h"

#include <algorithm>

static std::vector<const Treasure*> RowsOf(On on) {
    std::vector<const Treasure*> rows;
    for (const Family* family : families)
        for (const Treasure& row : family->rows)
            if (row.on == on) rows.push_back(&row);
    std::ranges::stable_sort(rows, {},
                             [](const Treasure* row) { return std::pair(row->turn, row->id); });
    return rows;
}

static const std::vector<const Treasure*>& RowsAt(On on) {
    static const auto all = [] {
        std::vector<std::vector<const Treasure*>> all;
        for (int i = 0; i <= static_cast<int>(On::Swing); ++i)
            all.push_back(RowsOf(static_cast<On>(i)));
        return all;
    }();
    return all[static_cast<std::size_t>(on)];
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
    if (state.treasureList.empty() && !setBonusInfo.active) return;
    for (const Treasure* row : RowsAt(on))
        if (Has(row->id) && IsFor(*row, *this)) row->act(*this, moment);
}

void Treasures::Act(On on, Occasion moment) {
    moment.type = OfPlayers(moment.type);
    Run(on, moment);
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

// How strong the blows are that come of treasures, without and with those that improve them.
float Treasures::Multiplier(AttackType type) const {
    type = OfPlayers(type);
    switch (type) {
        case AttackType::TYRFING:
            return Has(ThroneSword) ? 1.5f : 0.8f;
        case AttackType::THUNDER:
            return Has(ClearSkyBolt) ? 2.7f : 0.8f;
        case AttackType::MOUNTEGG:
            return 1.15f;
        case AttackType::HANNYA:
            return Has(BigMasks) ? 0.65f : Has(FourMasks) ? 0.4f : 0.3f;
        case AttackType::DARKKNIGHTSLASH:
            return setBonusInfo.value1 / 100;
        case AttackType::TRUESUNLIGHT:
            return setBonusInfo.value2 / 100;
        default:
            break;
    }
    const int step = DevilStep(type);
    if (step == 0) return player ? TraitsOf(type).multiplier : 1;
    return !Has(DevilKing) ? 1.4f : step == 3 ? 2.15f : 1.7f;
}

void Treasures::NoteAttack(AttackType type) {
    const bool isThunder = type == AttackType::THUNDERDUAL || type == AttackType::RANGETHUNDER;
    state.countAttackThunder = isThunder ? 0 : state.countAttackThunder + 1;
    if (const int step = DevilStep(type)) state.countAttackDevil = step;
}

// What a treasure gives adds up, should it be gained twice.
void Treasures::Gain(std::int32_t id) {
    for (const Treasure* row : RowsAt(On::Gained)) {
        if (row->id != id || row->act) continue;
        Bonus bonus = fighter.bonuses.Of({Source::Treasure, id});
        Give(id, bonus += player ? row->bonus : row->bosses);
    }
    if (player) ActGained(id);
    CountHoard();
}

void Treasures::ActGained(std::int32_t id) {
    Occasion moment;
    for (const Treasure* row : RowsAt(On::Gained))
        if (row->id == id && row->act && IsFor(*row, *this)) row->act(*this, moment);
}
