#pragma once
#include <array>
#include <map>
#include <random>

#include "game/battle/rooms/PassGrids.h"
#include "game/data/Tables.h"

// Plays runs by the game's numbers. What the rules leave open is assumed here, and only here.
struct Assumptions {
    double clip = 0.8;      // seconds an attack takes at speed 1
    double pause = 0.2;     // the freeze frame of a hit
    double busy = 0.6;      // share of a fight spent attacking; the rest is walking and dodging
    double lands = 0.85;    // share of the attacks that hit
    double sweeps = 0.25;   // chance that a swing also hits a second enemy
    double suffers = 0.22;  // chance that an enemy's attack hits its target
    double approach = 4, nextEnemy = 1.5;  // seconds to the first enemy, and from one to the next
    // Seconds of a run outside of fights.
    double event = 25, choice = 10, door = 10, chest = 15, merchant = 35;
    double winsADay = 4, piecesADay = 23, moonChestsADay = 0.4;
};

// Chance from a seed, the same on every machine.
class Dice {
public:
    explicit Dice(std::uint32_t seed) : random(seed) {}
    double Share() { return random() / 4294967296.0; }  // from 0, below 1
    double Between(double least, double most) { return least + (most - least) * Share(); }
    std::size_t Below(std::size_t count) { return static_cast<std::size_t>(Share() * count); }
    template <class List>
    auto& Of(List& list) {
        return list[Below(std::size(list))];
    }
    template <class List>
    void Shuffle(List& list) {
        for (std::size_t left = list.size(); left > 1; --left)
            std::swap(list[Below(left)], list[left - 1]);
    }

private:
    std::mt19937 random;
};

struct Strength {
    double health = 0, attack = 0, weapon = 0, defence = 0, haste = 0, critical = 0, wound = 0;
};

class Contestant {
public:
    Contestant(const Strength& strength, const Assumptions& assumed)
        : strength(&strength), assumed(&assumed) {}

    void OpenFamilies(int level, Dice& chance);  // draws the six of a run
    void Take(std::size_t treasure, Dice& chance);
    void Shop(Dice& chance);

    double Damage() const;    // of an average hit
    double Interval() const;  // seconds from one attack to the next
    void Hurt(double attack);

    double health = 1;  // a share
    int coins = 0;
    std::map<TreasureTag, int> tiers;                  // taken, 1 to 4
    std::vector<std::pair<TreasureTag, int>> offered;  // the next tier of each family

private:
    const Strength* strength;
    const Assumptions* assumed;
};

struct FightResult {
    double seconds = 0, hits = 0;  // that an enemy took
    bool won = false;
};

struct RunOutcome {
    bool won = false;
    double minutes = 0, lastSeconds = 0, left = 0;  // health
    std::vector<double> hits;                       // by room
};

class Simulation {
public:
    Simulation(const Tables& tables, const PassGrids& grids);

    const Strength& Average(int level) const { return averages[level]; }
    Strength FoeOf(int enemy, int level, bool alone) const;  // health and attack

    FightResult Fight(std::vector<Contestant*> players, const std::vector<int>& enemies, int level,
                      Dice& chance) const;
    RunOutcome Run(int map, int level, TerrainType last, Dice& chance) const;

    Assumptions assumed;

private:
    Strength Account(int level, Dice& chance) const;

    const Tables& tables;
    const PassGrids& grids;
    std::array<Strength, 31> averages;
};
