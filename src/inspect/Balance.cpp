#include "inspect/Balance.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <map>
#include <thread>

#include "battles/Battle.h"
#include "engine/core/Archive.h"
#include "engine/records/Json.h"
#include "game/battle/commands/Hand.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/run/RunEnding.h"
#include "game/battle/run/stories/LeastTime.h"
#include "game/battle/run/stories/StorySeasonRank.h"
#include "game/data/UserData.h"
#include "inspect/Newcomers.h"

namespace {

// Seconds of a run that people need and bots don't.
constexpr double choice = 10, event = 25, chest = 15, merchant = 35;
constexpr double longest = 900;

// How beginners play.
constexpr float overlooks = 0.3f, dawdles = 0.45f;

// The level at which each map opens.
constexpr std::pair<int, int> openings[] = {{1, 1}, {2, 2}, {3, 4}, {4, 7}, {5, 9}};

struct Spread {
    double median = 0, least = 0, most = 0;  // of eight in ten
    RECORD(Spread, median, least, most)
};

struct FoeFigures {
    std::string foe;
    double hits = 0;  // that players took from its kind, in a run
    RECORD(FoeFigures, foe, hits)
};

struct BossFigures {
    std::string boss;
    std::int32_t runs = 0;
    double won = 0;
    Spread seconds;
    RECORD(BossFigures, boss, runs, won, seconds)
};

struct MapFigures {
    std::int32_t map = 0, level = 0, runs = 0;
    double won = 0;
    Spread minutes, lastSeconds;     // of those won, and of the fight against their boss
    std::vector<std::int32_t> fell;  // how many, by room
    std::vector<BossFigures> bosses;
    std::vector<FoeFigures> foes;
    RECORD(MapFigures, map, level, runs, won, minutes, lastSeconds, fell, bosses, foes)
};

struct Run {
    bool isWon = false;
    double seconds = 0, lastSeconds = 0;
    std::int32_t room = 0;  // the last that they saw
    std::string boss;       // that they met
    std::map<std::string, int> hitsByFoe;
};

double PeopleNeed(TerrainType type) {
    switch (type) {
        case TerrainType::EVENT:
            return event;
        case TerrainType::CHEST:
            return chest;
        case TerrainType::MERCHANT:
            return merchant;
        default:
            return choice;
    }
}

Run Play(int map, int level, std::uint32_t seed) {
    Setup setup{.seed = static_cast<std::int32_t>(seed * 7919 + 17), .map = map, .truce = false};
    for (std::int32_t user : {1, 2})
        setup.guests[static_cast<std::size_t>(user - 1)] = {PlayerOfLevel(
            BattleTables(), user, level, seed * 2 + static_cast<std::uint32_t>(user))};
    Battle battle({.delay = 0.03}, seed, std::move(setup));
    for (int user : {1, 2}) {
        Hand& hand = Hand::Of(battle.Join(user).app);
        hand.overlooks = overlooks;
        hand.dawdles = dawdles;
    }

    Run run;
    App& server = battle.server.app;
    auto& scene = server.Get<BattleScene>();
    scene.fighters.struck.Listen(server, [&run](const Blow& blow) {
        if (blow.defender.IsPlayer()) ++run.hitsByFoe[blow.attacker.object.name];
    });
    double lastBegan = 0;
    while (battle.network->now < longest) {
        battle.Run(0.2);
        const std::int32_t room = scene.data.indexPass.Get();
        if (room != run.room) run.seconds += PeopleNeed(scene.data.GetCurrentPassType());
        run.room = room;
        if (scene.data.IsInLastPass() && scene.fighters.readyToBattle && lastBegan == 0) {
            lastBegan = battle.network->now;
            run.boss = scene.fighters.listEnemy.at(0)->object.name;
        }
        run.isWon = scene.ending.EndOfRun() == RunEnd::Won;
        if (run.isWon ||
            (scene.fighters.listPlayer.size() == 2 && scene.fighters.IsPlayerAllDead()))
            break;
    }
    run.seconds += battle.network->now;
    run.lastSeconds = battle.network->now - lastBegan;
    return run;
}

Spread SpreadOf(std::vector<double> values) {
    if (values.empty()) return {};
    std::ranges::sort(values);
    const auto at = [&](double share) {
        return values[static_cast<std::size_t>(share * static_cast<double>(values.size() - 1))];
    };
    return {at(0.5), at(0.1), at(0.9)};
}

MapFigures FiguresOf(int map, int level, const std::vector<Run>& runs) {
    const auto count = static_cast<double>(runs.size());
    MapFigures figures{.map = map, .level = level, .runs = static_cast<std::int32_t>(runs.size())};
    figures.fell.resize(10);
    std::vector<double> minutes, lastSeconds;
    std::map<std::string, double> hitsByFoe;
    std::map<std::string, std::vector<double>> secondsByBoss;
    std::map<std::string, std::int32_t> runsByBoss;
    for (const Run& run : runs) {
        for (const auto& [foe, hits] : run.hitsByFoe) hitsByFoe[foe] += hits / count;
        if (!run.boss.empty()) ++runsByBoss[run.boss];
        if (run.isWon) secondsByBoss[run.boss].push_back(run.lastSeconds);
        if (!run.isWon) {
            ++figures.fell.at(static_cast<std::size_t>(run.room));
            continue;
        }
        minutes.push_back(run.seconds / 60);
        lastSeconds.push_back(run.lastSeconds);
    }
    for (const auto& [foe, hits] : hitsByFoe) figures.foes.push_back({foe, hits});
    for (const auto& [boss, met] : runsByBoss) {
        const std::vector<double>& seconds = secondsByBoss[boss];
        figures.bosses.push_back(
            {boss, met, static_cast<double>(seconds.size()) / met, SpreadOf(seconds)});
    }
    figures.won = static_cast<double>(minutes.size()) / count;
    figures.minutes = SpreadOf(std::move(minutes));
    figures.lastSeconds = SpreadOf(std::move(lastSeconds));
    return figures;
}

// On all cores, one battle on each, by its seed.
template <class Play>
auto PlayAll(int count, Play play) {
    std::vector<decltype(play(1u))> runs(static_cast<std::size_t>(count));
    std::atomic<std::size_t> next = 0;
    const auto work = [&] {
        for (std::size_t i; (i = next++) < runs.size();)
            runs[i] = play(static_cast<std::uint32_t>(i + 1));
    };
    std::vector<std::jthread> workers;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i)
        workers.emplace_back(work);
    workers.clear();
    return runs;
}

std::string Text(const Spread& spread) {
    char text[64];
    std::snprintf(text, sizeof text, "%5.1f (%.1f to %.1f)", spread.median, spread.least,
                  spread.most);
    return text;
}

std::string Text(const MapFigures& of) {
    char line[200];
    std::snprintf(line, sizeof line, "%3d %5d %4.0f%%  %-20s %-22s", of.map, of.level, of.won * 100,
                  Text(of.minutes).c_str(), Text(of.lastSeconds).c_str());
    std::string text = line;
    for (std::int32_t fell : of.fell) text += " " + std::to_string(fell);
    for (const auto& [boss, met, won, seconds] : of.bosses) {
        std::snprintf(line, sizeof line, "\n          boss %s: %d runs, %3.0f%% won, seconds %s",
                      boss.c_str(), met, won * 100, Text(seconds).c_str());
        text += line;
    }
    text += "\n          hits taken in a run:";
    for (const auto& [foe, hits] : of.foes) {
        std::snprintf(line, sizeof line, " %s %.1f", foe.c_str(), hits);
        text += line;
    }
    return text + "\n";
}

int ToNumber(const std::string& text) {
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || *end != 0 || number < 1)
        throw ContentError("\"" + text + "\" is no such number");
    return number;
}

// Ranked duels of two players dressed alike: one of them plays, the other was recorded.

constexpr int duelLevels[] = {5, 10, 15, 20};
constexpr double atChests = 12;  // seconds that people spend there
// Who has come as far as the ranks sees nearly all that comes.
constexpr float duelistOverlooks = 0.05f, duelistDawdles = 0.1f;

struct Duel {
    bool isWon = false, isLate = false;
    double seconds = 0, bossHealth = 0;  // as a share, at the end
    double least = 0;                    // seconds that the game server demands for a win
};

struct DuelFigures {
    std::int32_t level = 0, duels = 0;
    bool treasures = false;  // both have some
    double won = 0, late = 0;
    Spread seconds, bossHealth;  // of those won, and of all others
    double nearest = 0;          // the quickest win, in least times
    RECORD(DuelFigures, level, duels, treasures, won, late, seconds, bossHealth, nearest)
};

// Seven, as people choose them: family by family, from the lowest.
std::vector<TreasureItem> Recorded(const Tables& tables, std::uint32_t seed) {
    static constexpr std::size_t most = 7;
    std::vector<TreasureItem> chosen;
    for (const std::int32_t family :
         ShuffledFamilies(tables, static_cast<std::int32_t>(seed), false))
        for (int tier = 1; tier <= 4 && chosen.size() < most; ++tier)
            if (const TreasureMeta* row = tables.GetTreasureByTag(family, tier);
                row && row->pvpMode == 1)
                chosen.push_back({row->id});
    return chosen;
}

Duel PlayDuel(int level, bool hasTreasures, std::uint32_t seed) {
    const Tables& tables = BattleTables();
    Setup setup{.seed = static_cast<std::int32_t>(seed * 7919 + 17), .truce = false};
    setup.story = 2 + static_cast<int>(seed % 5);
    setup.guests = {{PlayerOfLevel(tables, 1, level, seed)}};
    setup.boss = Setup::Guest{PlayerOfLevel(tables, 2, level, seed)};
    if (hasTreasures) setup.boss->user.pvpEnhanceTreasures = Recorded(tables, seed * 31 + 7);
    const auto dressed = [&](const Setup::Guest& guest) {
        return UserDataNormalize(tables, guest.user, guest.loadout, 0);
    };
    const double least =
        LeastSecondsToBeat(tables, *dressed(*setup.boss), *dressed(setup.guests[0]));
    Peer host(ModeType::HOSTSTORY, 1, setup);
    host.Enter({});
    Hand& hand = Hand::Of(host.app);
    hand.overlooks = duelistOverlooks;
    hand.dawdles = duelistDawdles;
    hand.isNimble = true;
    hand.plays = false;
    const auto run = [&](double seconds) {
        for (double left = seconds; left > 0; left -= Clock::step) host.app.Frame();
    };
    run(atChests / 2);
    auto& fight = host.app.Get<BattleScene>().object.Find<StorySeasonRank>()->fight;
    for (const int chest : {0, 1})
        if (const auto offer = fight.OfferOf(chest); hasTreasures && !offer.empty())
            fight.Choose(chest, offer[seed % offer.size()]);
    run(atChests / 2);
    host.app.Get<BattleNetManager>().MoveOn(1);
    hand.plays = true;

    Duel duel{.least = least};
    const auto& scene = host.app.Get<BattleScene>();
    const auto& story = *scene.object.Find<StorySeasonRank>();
    bool isOver = false;
    host.app.Get<BattleScene>().object.Find<StorySeasonRank>()->ended.Listen(
        host.app, [&isOver] { isOver = true; });
    for (int frame = 0; !isOver && frame < 60 * 130; ++frame) host.app.Frame();
    duel.isWon = story.hasWon;
    duel.seconds = fight.SecondsPlayed();
    duel.isLate = !duel.isWon && duel.seconds >= 120;
    if (!scene.fighters.listEnemy.empty() && scene.fighters.listEnemy[0]) {
        const Character& boss = *scene.fighters.listEnemy[0];
        duel.bossHealth = 1.0 * boss.hpState.Get().hp / boss.attribute.final.hpMax;
    }
    return duel;
}

DuelFigures FiguresOf(int level, bool treasures, const std::vector<Duel>& duels) {
    const auto count = static_cast<double>(duels.size());
    DuelFigures figures{level, static_cast<std::int32_t>(duels.size()), treasures};
    std::vector<double> seconds, health;
    figures.nearest = std::numeric_limits<double>::infinity();
    for (const Duel& duel : duels) {
        if (duel.isWon) figures.nearest = std::min(figures.nearest, duel.seconds / duel.least);
        figures.won += duel.isWon / count;
        figures.late += duel.isLate / count;
        duel.isWon ? seconds.push_back(duel.seconds) : health.push_back(duel.bossHealth * 100);
    }
    figures.seconds = SpreadOf(std::move(seconds));
    figures.bossHealth = SpreadOf(std::move(health));
    return figures;
}

std::string InspectDuels(const std::vector<std::string>& arguments, bool asJson) {
    const int count = arguments.size() < 2 ? 40 : ToNumber(arguments[1]);
    std::vector<DuelFigures> figures;
    for (int level : duelLevels) {
        if (arguments.size() > 2) level = ToNumber(arguments[2]);
        for (const bool treasures : {false, true})
            figures.push_back(FiguresOf(level, treasures, PlayAll(count, [=](std::uint32_t seed) {
                                            return PlayDuel(level, treasures, seed);
                                        })));
        if (arguments.size() > 2) break;
    }
    if (asJson) return records::ToJson(figures) + "\n";
    std::string text =
        "level treasures  won  late  seconds (of 8 in 10)   quickest, in least times   boss's "
        "health left, %\n";
    for (const DuelFigures& of : figures) {
        char line[200];
        std::snprintf(line, sizeof line, "%5d %-9s %3.0f%%  %3.0f%%  %-22s %-26.1f %s\n", of.level,
                      of.treasures ? "yes" : "no", of.won * 100, of.late * 100,
                      Text(of.seconds).c_str(), of.nearest, Text(of.bossHealth).c_str());
        text += line;
    }
    return text;
}

}  // namespace

std::string InspectBalance(const std::vector<std::string>& asked) {
    std::vector<std::string> arguments = asked;
    const bool asJson = std::erase(arguments, "--json") > 0;
    if (!arguments.empty() && arguments[0] == "ranked") return InspectDuels(arguments, asJson);
    if (arguments.size() > 3) throw ContentError("how many runs of which map at which level?");
    const int count = arguments.empty() ? 40 : ToNumber(arguments[0]);
    std::vector<MapFigures> figures;
    for (auto [map, level] : openings) {
        if (arguments.size() > 1 && ToNumber(arguments[1]) != map) continue;
        if (arguments.size() > 2) level = ToNumber(arguments[2]);
        figures.push_back(FiguresOf(map, level, PlayAll(count, [=](std::uint32_t seed) {
                                        return Play(map, level, seed);
                                    })));
    }
    if (asJson) return records::ToJson(figures) + "\n";
    std::string text =
        "map level  won  minutes (of 8 in 10) boss's seconds         fell, by room\n";
    for (const MapFigures& of : figures) text += Text(of);
    return text;
}
