#include "forge/balance/Fight.h"

#include <algorithm>

#include "forge/tables/Families.h"
#include "game/battle/enemies/EnemyAttribute.h"
#include "game/battle/rooms/TerrainMain.h"

namespace {

// Seconds from one attack of an enemy to the next, hits of a full attack, whether a hit stops it.
struct Habit {
    double period, hits;
    bool stops = false;
};
const std::map<int, Habit> habits = {
    {100, {1.5, 1, true}}, {101, {2.5, 1}},       {102, {2.3, 1}},       {103, {3, 1}},
    {104, {1.9, 1}},       {105, {2.5, 1.5}},     {106, {3, 1.3}},       {107, {5, 1.5, true}},
    {108, {5, 1.5, true}}, {109, {2.7, 1, true}}, {110, {2.7, 1, true}}, {111, {5, 2, true}},
    {112, {2.5, 1}},       {113, {2.5, 0.7}},     {115, {2.5, 1.4}},     {116, {2.5, 1.6}},
    {117, {2.3, 1.3}},     {118, {2.2, 1.2}},     {119, {3.5, 2}},       {120, {2.3, 1}},
    {121, {5, 2, true}},   {122, {2.9, 1.8}},     {123, {2.5, 1, true}}, {124, {3.3, 1.8}},
    {125, {3.3, 1.8}},     {126, {2.1, 0, true}}, {127, {2.4, 1}},       {128, {3, 1}},
    {129, {4.5, 1.3}},     {130, {3.5, 1, true}}, {131, {2.1, 1, true}}, {132, {2.5, 1, true}},
    {133, {8, 0, true}},   {134, {2.1, 1, true}}, {135, {4, 1.5}},       {136, {4, 1.5}},
    {137, {4, 1.5}},       {138, {4, 1.5}},       {139, {2.5, 1.5}},     {140, {2.9, 1.7}},
    {141, {2.1, 1.2}}};

// What a family of treasures does for its holder at tiers 1 to 4: adds shares of the plain damage
// (pets and strikes), multiplies all of it, and makes the holder tougher. Worked out by hand for
// these fights, with rage a third of the time.
struct Effect {
    double adds[4]{}, times[4]{1, 1, 1, 1}, tougher[4]{1, 1, 1, 1};
};
const std::map<TreasureTag, Effect> effects = {
    {TreasureTag::BLACKHOLE, {.adds = {0.1, 0.3, 0.6, 0.9}}},
    {TreasureTag::TYRFING, {.adds = {0.15, 0.2, 0.4, 0.75}}},
    {TreasureTag::FIRE, {.times = {1.08, 1.14, 1.48, 2}}},
    {TreasureTag::THUNDER, {.adds = {0.2, 0.3, 0.3, 0.9}}},
    {TreasureTag::DEVIL, {.times = {1.08, 1.2, 1.5, 1.7}}},
    {TreasureTag::CLOUD, {.times = {1, 1, 1.1, 1.1}, .tougher = {1.1, 1.3, 1.35, 1.8}}},
    {TreasureTag::DRAGON, {.adds = {0.2, 0.3, 0.4, 0.7}}},
    {TreasureTag::DEATH, {.adds = {0.4, 0.8, 1.1, 1.7}}},
    {TreasureTag::BANANA, {.times = {1.12, 1.2, 1.2, 1.4}}},
    {TreasureTag::FISHMAN, {.times = {1, 1.1, 1.1, 1.25}, .tougher = {1.15, 1.15, 1.15, 1.15}}},
    {TreasureTag::ACHILLES, {.times = {1.03, 1.2, 1.4, 2}}},
    {TreasureTag::HATI, {.times = {1.07, 1.1, 1.25, 1.8}}},
    {TreasureTag::FJALAR, {.adds = {0, 0.2, 0.2, 0.5}, .tougher = {1, 1, 1.2, 1.2}}},
    {TreasureTag::NOTHUNG, {.times = {1.1, 1.25, 1.4, 1.7}}},
    {TreasureTag::SICKLE, {.adds = {0.2, 0.2, 0.3, 0.4}, .tougher = {1.1, 1.35, 1.35, 1.4}}},
    {TreasureTag::HANNYA, {.adds = {0.3, 0.8, 1.2, 2}}},
    {TreasureTag::UNICORN, {.adds = {0.3, 0.3, 0.4, 0.6}, .tougher = {1, 1.05, 1.05, 1.05}}},
    {TreasureTag::FIREBIRD, {.times = {1.05, 1.2, 1.2, 1.2}, .tougher = {1, 1, 1.15, 1.5}}}};

std::vector<int> Enemies(const PassGrid& room) {
    std::vector<int> enemies;
    for (const auto& row : room.rows)
        std::ranges::copy_if(row, std::back_inserter(enemies), Cell::IsEnemy);
    return enemies;
}

// One room: who strikes next, and whom.
class Room {
public:
    Room(const Simulation& simulation, std::vector<Contestant*> players,
         const std::vector<int>& ids, int level, Dice& chance)
        : assumed(simulation.assumed), players(std::move(players)), chance(chance) {
        for (int id : ids) {
            const Strength foe = simulation.FoeOf(id, level, this->players.size() == 1);
            const Habit& habit = habits.at(id);
            enemies.push_back({.habit = &habit,
                               .health = foe.health,
                               .attack = foe.attack,
                               .strikes = assumed.approach + habit.period * chance.Share()});
        }
        for (std::size_t i = 0; i < this->players.size(); ++i) {
            swings.push_back(assumed.approach + this->players[i]->Interval() * chance.Share());
            targets.push_back(i == 0 ? 0 : enemies.size() - 1);
        }
    }

    FightResult Play() {
        while (true) {
            const std::size_t player = NextPlayer(), enemy = NextEnemy();
            if (player == players.size()) return {now, hits / enemies.size(), false};
            if (enemy == enemies.size()) break;
            if (swings[player] <= enemies[enemy].strikes) {
                Swing(player);
            } else {
                Strike(enemies[enemy]);
            }
        }
        for (Contestant* player : players)  // the companion wakes the fallen
            player->health = std::max(player->health, 0.3);
        return {now, hits / enemies.size(), true};
    }

private:
    struct Enemy {
        const Habit* habit;
        double health, attack, strikes;
        double lastHit = -9;
    };

    std::size_t NextPlayer() const {
        std::size_t next = players.size();
        for (std::size_t i = 0; i < players.size(); ++i)
            if (players[i]->health > 0 && (next == players.size() || swings[i] < swings[next]))
                next = i;
        return next;
    }

    std::size_t NextEnemy() const {
        std::size_t next = enemies.size();
        for (std::size_t i = 0; i < enemies.size(); ++i)
            if (enemies[i].health > 0 &&
                (next == enemies.size() || enemies[i].strikes < enemies[next].strikes))
                next = i;
        return next;
    }

    std::vector<std::size_t> Alive() const {
        std::vector<std::size_t> alive;
        for (std::size_t i = 0; i < enemies.size(); ++i)
            if (enemies[i].health > 0) alive.push_back(i);
        return alive;
    }

    void Swing(std::size_t i) {
        now = swings[i];
        swings[i] += players[i]->Interval() * chance.Between(0.7, 1.3);
        std::vector<std::size_t> alive = Alive();
        if (enemies[targets[i]].health <= 0) {
            targets[i] = chance.Of(alive);
            swings[i] += assumed.nextEnemy;
            return;
        }
        if (chance.Share() >= assumed.lands) return;
        Hit(enemies[targets[i]], *players[i]);
        std::erase(alive, targets[i]);
        if (!alive.empty() && chance.Share() < assumed.sweeps)
            Hit(enemies[chance.Of(alive)], *players[i]);
    }

    void Hit(Enemy& enemy, const Contestant& player) {
        enemy.health -= player.Damage();
        enemy.lastHit = now;
        ++hits;
    }

    void Strike(Enemy& enemy) {
        now = enemy.strikes;
        if (enemy.habit->stops && now < enemy.lastHit + 1) {
            enemy.strikes = enemy.lastHit + 1 + enemy.habit->period / 2;
            return;
        }
        enemy.strikes += enemy.habit->period * chance.Between(0.9, 1.3);
        std::vector<Contestant*> standing = players;
        std::erase_if(standing, [](const Contestant* player) { return player->health <= 0; });
        Contestant& target = *chance.Of(standing);
        for (int blows = static_cast<int>(enemy.habit->hits + chance.Share()); blows > 0; --blows)
            if (chance.Share() < assumed.suffers) target.Hurt(enemy.attack);
    }

    const Assumptions& assumed;
    const std::vector<Contestant*> players;
    Dice& chance;
    std::vector<Enemy> enemies;
    std::vector<double> swings;
    std::vector<std::size_t> targets;
    double now = 0, hits = 0;
};

}  // namespace

void Contestant::OpenFamilies(int level, Dice& chance) {
    for (const TreasureFamily& family : treasureFamilies)
        if (family.openedAt <= level) offered.emplace_back(family.tag, 1);
    chance.Shuffle(offered);
    offered.resize(6);
}

void Contestant::Take(std::size_t treasure, Dice& chance) {
    const auto [family, tier] = offered[treasure];
    offered.erase(offered.begin() + static_cast<std::ptrdiff_t>(treasure));
    tiers[family] = tier;
    if (tier < 4) offered.emplace_back(family, tier + 1);
    chance.Shuffle(offered);
}

void Contestant::Shop(Dice& chance) {
    if (health < 0.7 && coins >= 15) {
        coins -= 15;
        health += 0.2;
    }
    for (int bought = 0; bought < 3 && !offered.empty(); ++bought) {
        const int tier = offered[0].second, price = tier == 1 ? 15 : 10 + 5 * tier;
        if (coins < price) continue;
        coins -= price;
        Take(0, chance);
    }
}

double Contestant::Damage() const {
    double more = 1, factor = 1.1;  // rage
    for (const auto& [family, tier] : tiers) {
        more += effects.at(family).adds[tier - 1];
        factor *= effects.at(family).times[tier - 1];
    }
    return strength->attack * strength->weapon / 100 * (1 + strength->critical * strength->wound) *
           more * factor;
}

double Contestant::Interval() const {
    return (assumed->clip / strength->haste + assumed->pause) / assumed->busy;
}

void Contestant::Hurt(double attack) {
    for (const auto& [family, tier] : tiers) attack /= effects.at(family).tougher[tier - 1];
    health -= attack / (strength->defence / 100) / strength->health;
}

// The factors of a battle for one or two players.
Strength Simulation::FoeOf(int enemy, int level, bool alone) const {
    if (enemy == playerBoss) {  // as strong as those who play
        const Strength& of = averages[level];
        return {.health = of.health * (alone ? 15 : 17.81) * (1 + of.defence / 100) / 2,
                .attack = of.attack * (alone ? 0.8 : 0.55) * (1 + of.critical * of.wound)};
    }
    const EnemyStrength of = StrengthOf(tables.GetMonster(enemy), tables.GetGrowth(level),
                                        alone ? Party::Story : Party::Two);
    return {.health = static_cast<double>(of.hpMax), .attack = static_cast<double>(of.attack)};
}

FightResult Simulation::Fight(std::vector<Contestant*> players, const std::vector<int>& enemies,
                              int level, Dice& chance) const {
    return Room(*this, std::move(players), enemies, level, chance).Play();
}

RunOutcome Simulation::Run(int map, int level, TerrainType last, Dice& chance) const {
    const auto seed = static_cast<std::int32_t>(chance.Below(1'000'000));
    const PassList run =
        TerrainMain(grids, tables, map, seed).GetTerrain(last == TerrainType::PLAYERBOSS);
    Contestant players[] = {{averages[level], assumed}, {averages[level], assumed}};
    for (Contestant& player : players) player.OpenFamilies(level, chance);

    RunOutcome result;
    double seconds = 0;
    for (std::size_t i = 0; i < run.ids.size(); ++i) {
        seconds += assumed.door;
        const TerrainType type = GetTerrainData(tables, map, run.ids[i]).type;
        if (type == TerrainType::EVENT) {
            seconds += assumed.event;
        } else if (type == TerrainType::CHEST) {
            seconds += assumed.chest;
            for (Contestant& player : players) player.Take(0, chance);
        } else if (type == TerrainType::MERCHANT) {
            seconds += assumed.merchant;
            for (Contestant& player : players) player.Shop(chance);
        } else {
            const std::vector<int> enemies = Enemies(run.grids[i]);
            const FightResult fight = Fight({&players[0], &players[1]}, enemies, level, chance);
            seconds += fight.seconds;
            result.won = fight.won;
            result.lastSeconds = fight.seconds;
            if (!fight.won || type != TerrainType::NORMAL) break;
            result.hits.push_back(fight.hits);
            seconds += assumed.choice;
            for (Contestant& player : players) {
                for (std::size_t coin = 0; coin < enemies.size(); ++coin)
                    player.coins += chance.Share() < 0.5 ? 2 : 3;
                player.Take(chance.Below(3), chance);
            }
        }
    }
    result.minutes = seconds / 60;
    result.left = (players[0].health + players[1].health) / 2;
    return result;
}
