#include <doctest/doctest.h>

#include <sstream>

#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Bonuses.h"
#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Rage.h"
#include "game/battle/fighters/Summon.h"
#include "game/battle/fighters/Treasures.h"
#include "game/battle/run/BattleScene.h"
#include "game/data/TreasureIds.h"
#include "inspect/BattleScript.h"

// Each row of `effectCases` tests a treasure: commands that trigger its effect, a value to measure,
// and commands that end the effect. The commands are those of `inspect battle`.

namespace {

struct Fight : BattleScript {
    Fight() : BattleScript({}) {
        RunCommands("battle 2 7 5");
        // These players have no equipment, so their attributes are round numbers.
        players = {{1, SimOptions::MakeDefaultPlayer(1)}, {2, SimOptions::MakeDefaultPlayer(2)}};
        RunCommands("start 3; clear; enemy 102 0 4; still e1; wait 0.3");
        GetEnemy().bonuses.Set({BonusSourceKind::Loot}, {.HPMax = 100});
        GetPlayer1().targetNetId = GetEnemy().net.Id();
    }
    ~Fight() { CHECK(battle->server.errorLog == ""); }
    void RunCommands(const std::string& commands) {
        std::istringstream commandStream(commands);
        for (std::string line; std::getline(commandStream >> std::ws, line, ';');) RunCommand(line);
    }
    BattleScene& GetScene() { return battle->server.app.Get<BattleScene>(); }
    Player& GetPlayer1() { return *GetScene().fighters.P1; }
    Character& GetEnemy() { return *GetScene().fighters.listEnemy.front(); }

    static std::int32_t GetLostHealth(const Character& fighter) {
        return fighter.attribute.final.HPMax - fighter.hpState.Get().hp;
    }
    // From now on, "harm" is the damage that the enemy takes, divided by the attack that the first
    // player has now.
    void StartMeasuring() {
        healthLostBefore = GetLostHealth(GetEnemy()),
        attackStrengthBefore = GetPlayer1().attribute.final.attack;
    }
    std::int32_t healthLostBefore = 0, attackStrengthBefore = 1;

    double MeasureEffect(const std::string& measuredValueName);
};

double Fight::MeasureEffect(const std::string& measuredValueName) {
    Player& player1 = GetPlayer1();
    Treasures& treasures = player1.treasures;
    const Bonus sum = player1.bonuses.GetTotalBonus();
    const auto buff = [](const Character& fighter, BuffNameType id) {
        return fighter.buffs.Find(id) ? fighter.buffs.Find(id)->count : 0;
    };
    if (measuredValueName == "harm")
        return double(GetLostHealth(GetEnemy()) - healthLostBefore) / attackStrengthBefore;
    if (measuredValueName == "burn") return buff(GetEnemy(), BuffNameType::FIRE);
    if (measuredValueName == "slow") return buff(GetEnemy(), BuffNameType::SPEEDDOWN);
    if (measuredValueName == "fragile") return buff(GetEnemy(), BuffNameType::DEFENSEDOWN);
    if (measuredValueName == "stone") return buff(GetEnemy(), BuffNameType::STONE);
    if (measuredValueName == "armour") return GetEnemy().attribute.final.defense;
    if (measuredValueName == "poison") return buff(GetEnemy(), BuffNameType::POISON);
    if (measuredValueName == "health") return player1.hpState.Get().hp;  // out of 1000
    if (measuredValueName == "rage")
        return player1.rage.isRaging.Get() ? 100 : player1.rage.mpState.Get().mp;
    if (measuredValueName == "bubble")
        return treasures.state.GetNumberStoredByTreasure(TreasureId::BubbleCloud);
    if (measuredValueName == "luck") return treasures.GetCriticalBonus({.isBehindTarget = true});
    if (measuredValueName == "third") {  // attack type of the third normal attack in a row
        const TreasureState before = treasures.state;
        treasures.OnAttackBegins(AttackType::NORMAL);
        treasures.OnAttackBegins(AttackType::NORMAL);
        const AttackType type = treasures.ModifyAttackType(
            AttackType::NORMAL, {.isTargetAtFullHealth = GetLostHealth(GetEnemy()) == 0,
                                 .isRaging = player1.rage.isRaging.Get()});
        treasures.state = before;
        return static_cast<int>(type);
    }
    const std::pair<const char*, float> bonuses[] = {
        {"hpMax", sum.HPMax},
        {"attack", sum.attack},
        {"weapon", sum.weapon},
        {"defense", sum.defense},
        {"speed", sum.speed},
        {"attackRange", sum.attackRange},
        {"critical", sum.critical},
        {"criticalEffect", sum.criticalEffect},
        {"attackSpeed", sum.attackSpeed},
        {"petAttack", sum.petAttackMultiplier},
        {"petAttackSpeed", sum.petAttackSpeed},
    };
    for (const auto& [name, bonus] : bonuses)
        if (measuredValueName == name) return bonus;
    throw std::logic_error("unknown value: " + measuredValueName);
}

struct EffectCase {
    std::vector<std::int32_t> treasures;
    const char *startCommands, *measuredValueName;
    double expectedValue;
    const char* effectEndCommands = "";  // empty if the test does not end the effect
    double expectedAfterEnd = 0;
};

const char *const startRage = "rage p1 100", *const waitForCalm = "wait 10.1";
const char* const walkCommands =
    "stick p1 1 0; wait 0.75; stick p1 -1 0; wait 0.75; stick p1 0 0; wait 0.1";
const char* const enterRoom = "start 5; wait 0.5";

const EffectCase effectCases[] = {
    {{58}, "rage p1 100; wait 3", "harm", 2.6, "wait 8"},
    {{58, 59}, "rage p1 100; wait 8", "harm", 5.2, "wait 5"},
    {{58, 60}, "rage p1 100; wait 3", "harm", 5.2, "wait 8"},
    {{58, 60, 61}, "rage p1 100; wait 4", "harm", 7.8, "wait 8"},
    {{62}, "hit p1 e1 CRITICAL; wait 2", "harm", 2.8, "wait 1"},
    {{62, 63}, "hit p1 e1 CRITICAL; wait 1", "burn", 2, "wait 6"},
    {{62, 64}, "hit p1 e1 CRITICAL; wait 2", "harm", 4.4, "wait 20"},
    {{62, 65}, "hit p1 e1 CRITICAL; wait 2", "harm", 6.5, "wait 20"},
    {{66}, "hit p1 e1", "burn", 2, "wait 5"},
    {{66, 67}, "hit p1 e1", "burn", 4, "wait 9"},
    {{68}, "buff p1 e1 1 5; hit p1 e1", "harm", 1.3},
    {{69}, "hit p1 e1; hit p1 e1", "attackSpeed", 0.6, walkCommands},
    {{70}, "", "third", 5},
    {{71}, enterRoom, "harm", 0.8},
    {{71, 72}, enterRoom, "slow", 1},
    {{71, 73}, enterRoom, "harm", 2.7},
    {{74}, startRage, "third", 6, waitForCalm, 1},
    {{75}, enterRoom, "rage", 100, waitForCalm},
    {{76}, "hit p1 e1 DEVIL1", "fragile", 1},
    {{77}, "hit p1 e1 DEVIL3", "harm", 2.15},
    {{78}, "wait 2", "bubble", 1, "hit e1 p1"},
    {{78, 79}, "wait 2; hit e1 p1; wait 10.5", "bubble", 1, "hit e1 p1"},
    {{79}, "wait 10.5", "bubble", 1, "hit e1 p1"},
    {{80}, "", "attackSpeed", 0.3, "hit e1 p1"},
    {{81}, "hp p1 100; wait 0.1", "health", 1000, "hp p1 100", 100},
    {{},  // a dead player can get this treasure, which works after the revival
     "hp e1 0; hp p1 0; treasure p1 81; put p2 0 1; wait 0.2; wake p2 p1; wait 1.5; hp p1 100; "
     "wait 0.1",
     "health",
     1000},
    {{82}, "wait 3", "harm", 0.6},
    {{82, 83}, "wait 1.5", "harm", 0.6},
    {{82, 84}, "wait 1.5", "burn", 5},
    {{85}, "", "petAttack", 0.5},
    {{86}, "wait 1", "harm", 0.6},
    {{87}, enterRoom, "fragile", 1},
    {{88}, "", "petAttackSpeed", 0.25},
    {{89}, "", "attack", 0.15},
    {{90}, "", "attackSpeed", 0.15},
    {{91}, startRage, "attackSpeed", 0.4, waitForCalm},
    {{92}, enterRoom, "slow", 1},
    {{90, 93}, "treasure p1 58", "attackSpeed", 0.27},
    {{94}, "wait 1.1", "defense", 0.15},
    {{94, 95}, "wait 1.1", "attackSpeed", 0.15},
    {{94, 96}, "wait 1.1", "speed", 0.15},
    {{94, 97}, "wait 1.1", "attack", 0.15},
    {{98}, "", "attackRange", 0.2},
    {{99}, "hit p1 e1 MAX; wait 0.1", "weapon", 0.04},
    {{100}, "buff p1 e1 2; hit p1 e1", "harm", 1.4},
    {{101}, "hit p1 e1", "harm", 1},
    {{102}, walkCommands, "rage", 20},
    {{103}, "rage p2 100", "rage", 100, waitForCalm},
    {{104}, startRage, "attackSpeed", 0.2, "wait 15.1"},
    {{105}, startRage, "attack", 1.1, waitForCalm},
    {{106}, "", "speed", 0.2},
    {{107}, walkCommands, "harm", 0},
    {{108}, walkCommands, "defense", 0.5, "hit p1 e1"},
    {{107, 109}, walkCommands, "harm", 0},
    {{110}, "", "criticalEffect", 0.5},
    {{111}, "", "third", 2, "hit p1 e1", 1},
    {{112}, "", "luck", 1},
    {{113}, startRage, "critical", 1, waitForCalm},
    {{114}, "", "defense", 0.3},
    {{115}, "", "attack", 0.3},
    {{117}, "", "hpMax", 0.3},
    {{118}, "", "criticalEffect", 0.77},
    {{119}, "", "attackRange", 0.2},
    {{120}, "", "attackSpeed", 0.3},
    {{}, "hp p1 100; treasure p1 121", "health", 300},
    {{122}, "hp p1 100; wait 1", "health", 109},
    {{123}, "", "hpMax", 0.25},
    {{122, 124}, "buff p1 e1 2; wait 1", "harm", 1.14},
    {{122, 125}, "hp p1 100; wait 1", "health", 118},
    {{126}, "put e1 0 1.7; wait 2", "harm", 0.6},
    {{126, 127}, "put e1 0 1.7; wait 2", "harm", 1.2},
    {{126, 128}, "put e1 0 1.7; wait 2", "fragile", 1},
    {{126, 129}, "put e1 0 1.7; wait 2", "harm", 1.3},
    {{130}, "put e1 0 1; wait 1.3", "poison", 8},
    {{130, 131}, "hp p1 100; wait 1.2", "health", 105},
    {{132}, "", "weapon", 0.1},
    {{130, 133}, "put e1 0 1; wait 1.3", "poison", 22},
    {{134}, "rage p1 100; wait 1.2", "burn", 10},
    {{135}, "hp p1 100; wait 0.1", "attack", 0.495, "hp p1 1000; wait 0.1"},
    {{134, 136}, "rage p1 100; hit e1 p1", "health", 999},
    {{137}, "hp p1 100; wait 0.1", "attackSpeed", 1.2, "wait 12"},
};

}  // namespace

TEST_CASE("each treasure has its effect, and the effect ends when it should") {
    for (const auto& [treasures, startCommands, measuredValueName, expectedValue, effectEndCommands,
                      expectedAfterEnd] : effectCases) {
        CAPTURE((treasures.empty() ? 121 : treasures.back()));
        CAPTURE(std::string(measuredValueName));
        Fight fight;
        for (const std::int32_t id : treasures)
            fight.RunCommand("treasure p1 " + std::to_string(id));
        fight.StartMeasuring();
        fight.RunCommands(startCommands);
        CHECK(fight.MeasureEffect(measuredValueName) ==
              doctest::Approx(expectedValue).epsilon(0.005));
        if (!*effectEndCommands) continue;
        fight.RunCommands(effectEndCommands);
        fight.StartMeasuring();
        CHECK(fight.MeasureEffect(measuredValueName) == doctest::Approx(expectedAfterEnd));
    }
}

TEST_CASE("the thunder of a staff's projectile strikes the enemy that this projectile has hit") {
    Fight fight;
    fight.RunCommand("treasure p1 70");
    fight.GetPlayer1().targetNetId = 0;
    fight.StartMeasuring();
    fight.RunCommands("hit p1 e1 RANGETHUNDER; wait 0.3");
    CHECK(fight.MeasureEffect("harm") == doctest::Approx(1.8));
}

TEST_CASE("each complete suit of equipment has its special effect") {
    const struct {
        SuitInfo suit;
        const char *startCommands, *measuredValueName;
        double expectedValue;
    } suits[] = {
        {{true, 200, 30, 3, 420}, "wait 1.3", "stone", 1},
        {{true, 200, 30, 3, 420}, "wait 4.5", "stone", 0},
        {{true, 201, 30, 0.1f}, "hit p1 e1 CRITICAL; hit p1 e1 CRITICAL", "attackSpeed", 0.2},
        {{true, 202, 30, 250, 12},
         "hit p1 e1; hit p1 e1; hit p1 e1; hit p1 e1; hit p1 e1; wait 1",
         "harm",
         7.5},
        {{true, 204, 30, 30}, "wait 0.2", "armour", 70},
        {{true, 205, 30, 5, 75}, "rage p1 100; wait 2.6", "harm", 5 * 0.75 * 1.3},
    };
    for (const auto& [suit, startCommands, measuredValueName, expectedValue] : suits) {
        CAPTURE(suit.equipId);
        Fight fight;
        fight.GetPlayer1().treasures.setBonusInfo = suit;
        fight.StartMeasuring();
        fight.RunCommands(startCommands);
        CHECK(fight.MeasureEffect(measuredValueName) ==
              doctest::Approx(expectedValue).epsilon(0.005));
    }
}

TEST_CASE("a flying slash stops for a moment when it hits, on both clients") {
    const struct {
        const char *name, *moveEnemyCommand;
        double expectedPauseSeconds;
    } slashes[] = {{"SickleSlash", "put e1 0 4", 0.3},
                   {"SickleSlash", "put e1 0 9", 0},
                   {"DarkKnightSlash", "put e1 0 9", 0.2},
                   {"DarkKnightSlash", "put e1 4 6", 0}};
    for (const auto& [name, moveEnemyCommand, expectedPauseSeconds] : slashes) {
        CAPTURE(std::string(moveEnemyCommand));
        Fight fight;
        fight.RunCommand(moveEnemyCommand);
        fight.RunCommand("wait 0.3");
        double totalPause = 0;
        for (auto& client : fight.battle->clients) {
            const Player& player1 = *client.app.Get<Fighters>().P1;
            auto& summons = *player1.object.Find<Summons>();
            Summon& slash =
                summons.SpawnSummonLocally(name, {player1.transform.WorldPosition(), 0});
            slash.hitPauseRequested.Listen(slash,
                                           [&totalPause](double pause) { totalPause += pause; });
        }
        fight.RunCommand("wait 1");
        CHECK(totalPause == doctest::Approx(2 * expectedPauseSeconds));
    }
}

TEST_CASE("the sword Nothung, a treasure, hits all enemies in a line") {
    for (const bool hasNothung : {false, true}) {
        Fight fight;
        // So that the player can attack without walking.
        fight.GetPlayer1().attribute.original.attackRange = 2;
        fight.RunCommands(
            "treasure p1 119; treasure p1 111; put e1 0 0.7; enemy 102 0 10; still e2");
        if (hasNothung) fight.RunCommand("treasure p1 110");
        fight.RunCommands("bot p1; wait 1.2");
        CHECK(Fight::GetLostHealth(fight.GetEnemy()) > 0);
        CHECK((Fight::GetLostHealth(*fight.GetScene().fighters.listEnemy[1]) > 0) == hasNothung);
    }
}
