#include "game/battle/treasures/Moments.h"

#include <algorithm>
#include <stdexcept>

#include "game/battle/treasures/Treasures.h"

// At each moment one treasure after the other, whatever their families.
struct Turns {
    On on;
    std::vector<std::int32_t> ids;
};
static const Turns turns[] = {
    {On::RoomBegins, {75, 87, 92, 71}},
    {On::Luck, {112}},
    {On::AttackChosen, {111, 74, 70}},
    {On::Hit, {68, 100, 101, 66, 70, 76, 69, 108, 201, 202}},
    {On::OtherHit, {62, 72, 84, 124, 128}},
    {On::Drawn, {201, 202}},
    {On::Swing, {70}},
    {On::CriticalHit, {62}},
    {On::Harmed, {122}},
    {On::HealthChanged, {135}},
    {On::HealthLost, {81, 137}},
    {On::RageBegins, {205, 58, 134, 136, 104, 105, 91, 113}},
    {On::RageTicks, {205, 59}},
    {On::RageEnds, {134, 136, 104, 105, 91, 113}},
    {On::CompanionRages, {103}},
    {On::Walking, {102, 69, 107, 108}},
    {On::FifthFrame, {108, 200, 204}},
    {On::EachSecond, {94, 95, 96, 97}},
    {On::EnemyFallen, {99}},
};

static const Family* const families[] = {&achilles, &banana, &blackHole, &cloud,    &death,
                                         &devil,    &dragon, &fire,      &firebird, &fishman,
                                         &fjalar,   &hannya, &hati,      &npc,      &nothung,
                                         &sickle,   &suits,  &thunder,   &tyrfing,  &unicorn};

static std::vector<const Treasure*> RowsOf(On on) {
    std::vector<const Treasure*> rows;
    for (const Family* family : families)
        for (const Treasure& row : *family)
            if (row.on == on) rows.push_back(&row);
    if (on == On::Gained || rows.empty()) return rows;
    const auto* order = std::ranges::find(turns, on, &Turns::on);
    const auto placeOf = [&](const Treasure* row) {
        const auto place = std::ranges::find(order->ids, row->id);
        if (place == order->ids.end())
            throw std::logic_error("when does treasure " + std::to_string(row->id) + " act?");
        return place;
    };
    std::ranges::sort(rows, {}, placeOf);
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
            return Has(65) ? 1.5f : 0.8f;
        case AttackType::THUNDER:
            return Has(73) ? 2.7f : 0.8f;
        case AttackType::MOUNTEGG:
            return 1.15f;
        case AttackType::HANNYA:
            return Has(129) ? 0.65f : Has(127) ? 0.4f : 0.3f;
        case AttackType::DARKKNIGHTSLASH:
            return setBonusInfo.value1 / 100;
        case AttackType::TRUESUNLIGHT:
            return setBonusInfo.value2 / 100;
        default:
            break;
    }
    const int step = DevilStep(type);
    if (step == 0) return player ? TraitsOf(type).multiplier : 1;
    return !Has(77) ? 1.4f : step == 3 ? 2.15f : 1.7f;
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
