#pragma once
#include <span>

#include "engine/core/Rounding.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/treasures/Treasures.h"

// What a treasure does at a moment, or gives for good as it is gained. A family is a file, and its
// rows are a table:
//
//     static constexpr Treasure rows[] = {{66, On::Hit, Burn}, {120, {.attackSpeed = 0.3f}}};
//     constinit const Family fire = rows;
//
// The player boss has numbers of its own: a second bonus, or holder.Of(players, bosses) where it
// acts. A few rows are for one side only.
enum class Whose { All, Players, Boss };

struct Treasure {
    using Act = void (*)(Treasures& holder, Occasion& moment);
    constexpr Treasure(std::int32_t id, On on, Act act, Whose whose = Whose::All)
        : id(id), on(on), act(act), whose(whose) {}
    constexpr Treasure(std::int32_t id, const Bonus& bonus) : Treasure(id, bonus, bonus) {}
    constexpr Treasure(std::int32_t id, const Bonus& bonus, const Bonus& bosses)
        : id(id), bonus(bonus), bosses(bosses) {}

    std::int32_t id;
    On on = On::Gained;
    Act act = nullptr;
    Whose whose = Whose::All;
    Bonus bonus{}, bosses{};
};
using Family = std::span<const Treasure>;

extern const Family achilles, banana, blackHole, cloud, death, devil, dragon, fire, firebird,
    fishman, fjalar, hannya, hati, nothung, npc, sickle, suits, thunder, tyrfing, unicorn;

// What families share
template <class Action>
void EachFoe(const Treasures& holder, Action action) {
    for (Character* foe : FoesOf(holder.fighter)) action(*foe);
}

// Calls that up where the nearest foe within some distance is, if there is one.
bool StrikeNearest(Treasures& holder, const char* summon, float distance);

inline std::int32_t ShareOf(std::int32_t whole, float share) {
    return Rounded(share * static_cast<float>(whole));
}

// Which step of the devil's combo a blow is, from 1; 0 for others.
inline int DevilStep(AttackType type) {
    for (const AttackType first : {AttackType::DEVIL1, AttackType::RANGEDEVIL1}) {
        const int step = static_cast<int>(type) - static_cast<int>(first) + 1;
        if (step >= 1 && step <= 3) return step;
    }
    return 0;
}

inline float HealthOf(const Character& fighter) {  // as a share
    return static_cast<float>(fighter.hpState.Get().hp) /
           static_cast<float>(fighter.attribute.final.hpMax);
}
