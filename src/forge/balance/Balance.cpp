#include "forge/balance/Balance.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Share.h"
#include "engine/records/Json.h"
#include "forge/balance/Fight.h"
#include "forge/tables/Families.h"

namespace {

constexpr int rounds = 200;

struct Spread {
    double median = 0, least = 0, most = 0;  // of eight in ten
    RECORD(Spread, median, least, most)
};

struct LevelFigures {
    std::int32_t level = 0;
    double health = 0, attack = 0, defence = 0, critical = 0;
    double hitsToFall = 0, hitsToKill = 0;  // the player, a common enemy
    RECORD(LevelFigures, level, health, attack, defence, critical, hitsToFall, hitsToKill)
};

struct RunFigures {
    std::int32_t map = 0, level = 0;
    bool isPlayerBoss = false;
    double won = 0;
    Spread minutes, lastSeconds;
    double hitsInFirst = 0, hitsInLast = 0, healthLeft = 0;
    RECORD(RunFigures, map, level, isPlayerBoss, won, minutes, lastSeconds, hitsInFirst, hitsInLast,
           healthLeft)
};

struct DuelFigures {
    std::int32_t level = 0;
    double won = 0;
    Spread seconds;
    RECORD(DuelFigures, level, won, seconds)
};

struct BalanceFigures {
    std::vector<LevelFigures> levels;
    std::vector<double> beginnersWin;  // on maps 1 to 5, when these open
    std::vector<RunFigures> runs;
    DuelFigures firstChapter;
    std::vector<DuelFigures> duels;
    RECORD(BalanceFigures, levels, beginnersWin, runs, firstChapter, duels)
};

Spread SpreadOf(std::vector<double> values) {
    if (values.empty()) return {};
    std::ranges::sort(values);
    const auto at = [&](double share) {
        return values[static_cast<std::size_t>(share * static_cast<double>(values.size() - 1))];
    };
    return {at(0.5), at(0.1), at(0.9)};
}

// The level at which each map opens.
constexpr std::pair<int, int> openings[] = {{1, 1}, {2, 2}, {3, 4}, {4, 7}, {5, 9}};

LevelFigures FiguresOf(const Simulation& simulation, int level) {
    constexpr int commonEnemy = 103;
    const Strength& of = simulation.Average(level);
    const Strength foe = simulation.FoeOf(commonEnemy, level, false);
    return {.level = level,
            .health = of.health,
            .attack = of.attack,
            .defence = of.defence,
            .critical = of.critical,
            .hitsToFall = of.health * of.defence / 100 / foe.attack,
            .hitsToKill = foe.health / Contestant(of, simulation.assumed).Damage()};
}

RunFigures PlayRuns(const Simulation& simulation, int map, int level, TerrainType last) {
    Dice chance(static_cast<std::uint32_t>(level * 10 + map));
    RunFigures figures{.map = map, .level = level, .isPlayerBoss = last == TerrainType::PLAYERBOSS};
    std::vector<double> minutes, lastSeconds;
    for (int i = 0; i < rounds; ++i) {
        const RunOutcome run = simulation.Run(map, level, last, chance);
        if (!run.won) continue;
        minutes.push_back(run.minutes);
        lastSeconds.push_back(run.lastSeconds);
        figures.hitsInFirst += run.hits.front();
        figures.hitsInLast += run.hits.back();
        figures.healthLeft += run.left;
    }
    const auto won = static_cast<double>(minutes.size());
    figures.won = won / rounds;
    for (double* sum : {&figures.hitsInFirst, &figures.hitsInLast, &figures.healthLeft})
        *sum /= std::max(won, 1.0);
    figures.minutes = SpreadOf(minutes);
    figures.lastSeconds = SpreadOf(lastSeconds);
    return figures;
}

// One player against rooms in a row, with some treasures. It counts as won within the limit.
DuelFigures PlayAlone(const Simulation& simulation, int level,
                      const std::vector<std::vector<int>>& rooms,
                      const std::map<TreasureTag, int>& treasures, double limit) {
    Dice chance(1);
    DuelFigures figures{.level = level};
    std::vector<double> seconds;
    for (int i = 0; i < rounds; ++i) {
        Contestant player(simulation.Average(level), simulation.assumed);
        player.tiers = treasures;
        if (treasures.empty())  // of two families out of the chests, all tiers
            while (player.tiers.size() < 2) player.tiers[chance.Of(treasureFamilies).tag] = 4;
        FightResult last;
        for (const std::vector<int>& enemies : rooms)
            last = simulation.Fight({&player}, enemies, level, chance);
        if (last.won) seconds.push_back(last.seconds);
        figures.won += (last.won && last.seconds < limit) / static_cast<double>(rounds);
    }
    figures.seconds = SpreadOf(seconds);
    return figures;
}

BalanceFigures Play(Simulation& simulation) {
    BalanceFigures figures;
    for (int level : {1, 2, 3, 4, 5, 7, 9, 12, 15, 18, 21, 24, 27, 30})
        figures.levels.push_back(FiguresOf(simulation, level));

    const Assumptions usual = simulation.assumed;
    simulation.assumed.busy = 0.45;  // beginners attack less and dodge worse
    simulation.assumed.suffers = 0.33;
    for (const auto& [map, level] : openings)
        figures.beginnersWin.push_back(PlayRuns(simulation, map, level, TerrainType::BOSS).won);
    simulation.assumed = usual;

    std::vector<std::pair<int, int>> played(std::begin(openings), std::end(openings));
    for (int level : {15, 30})
        for (int map = 1; map <= 5; ++map) played.emplace_back(map, level);
    for (const auto& [map, level] : played)
        for (TerrainType last : {TerrainType::BOSS, TerrainType::PLAYERBOSS})
            figures.runs.push_back(PlayRuns(simulation, map, level, last));

    figures.firstChapter = PlayAlone(simulation, 1, {{132}, {110, 101, 113}, {104}},
                                     {{TreasureTag::FIRE, 1}, {TreasureTag::DRAGON, 1}}, 1e9);
    for (int level : {6, 15, 30})
        figures.duels.push_back(PlayAlone(simulation, level, {{141}}, {}, 120));
    return figures;
}

template <class... Values>
std::string Line(const char* format, Values... values) {
    char line[200];
    return {line, static_cast<std::size_t>(std::snprintf(line, sizeof line, format, values...))};
}

std::string Text(const Spread& spread) {
    return Line("%5.1f (%.1f to %.1f)", spread.median, spread.least, spread.most);
}

std::string Text(const BalanceFigures& figures) {
    std::string text =
        "level  health attack defence critical   hits to fall: the player, a common enemy\n";
    for (const LevelFigures& of : figures.levels)
        text += Line("%5d %7.0f %6.0f %7.0f %8.2f %12.1f %8.1f\n", of.level, of.health, of.attack,
                     of.defence, of.critical, of.hitsToFall, of.hitsToKill);
    text += "\nbeginners win on maps 1 to 5, when these open:";
    for (double won : figures.beginnersWin) text += Line(" %.0f%%", won * 100);
    text +=
        "\n\nmap level last room    won  minutes (of 8 in 10)  its seconds (of 8 in 10)"
        "   hits: first, last  health left\n";
    for (const RunFigures& of : figures.runs)
        text +=
            Line("%3d %5d %-11s %3.0f%% %-21s %-25s %5.1f %6.1f %11.0f%%\n", of.map, of.level,
                 of.isPlayerBoss ? "player boss" : "boss", of.won * 100, Text(of.minutes).c_str(),
                 Text(of.lastSeconds).c_str(), of.hitsInFirst, of.hitsInLast, of.healthLeft * 100);
    text += Line("\nfirst chapter: won %.0f%%, its boss %s s\n", figures.firstChapter.won * 100,
                 Text(figures.firstChapter.seconds).c_str());
    for (const DuelFigures& of : figures.duels)
        text += Line("ranked duel at level %d: won %.0f%%, %s of 120 s\n", of.level, of.won * 100,
                     Text(of.seconds).c_str());
    return text;
}

}  // namespace

std::string InspectBalance(const std::vector<std::string>& arguments) {
    const Tables tables(ShareFolder());
    const PassGrids grids(ShareFolder() / "PassGrids.txt");
    Simulation simulation(tables, grids);
    const BalanceFigures figures = Play(simulation);
    const bool asJson = std::ranges::count(arguments, "--json") > 0;
    return asJson ? records::ToJson(figures) + "\n" : Text(figures);
}
