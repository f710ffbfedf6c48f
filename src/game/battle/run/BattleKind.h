#pragma once
#include <cstdint>
#include <vector>

#include "game/battle/enemies/EnemyAttribute.h"
#include "game/battle/rooms/RoomGround.h"
#include "game/battle/run/Role.h"

class Object;
struct MatchData;

// How the battle ended for the player.
enum class ResultUIType {
    NONE,
    WIN,
    WINTIRED,
    WINHOST,
    WINRANK,
    LOSE,
    LOSEBOSS,
    LOSERANK,
    WINGUILDWAR,
    WINFRIENDPK,
    LOSEFRIENDPK,
};

// All in which the kinds of battles differ: a kind is a row. Rules ask for what the row says, never
// which kind it is.
struct BattleKind {
    const char* name;

    // Its rooms: a run as the seed draws it, the list of its story, or the field for snowballs.
    enum class Rooms { Random, Listed, Arena } rooms;
    SpawnLayout spawnLayout;  // who starts where
    Party party;              // whom its enemies are made for
    ResultUIType won, lostInLastRoom, lost;

    enum class TimeLimit { None, Battle, Fight } clock{};  // what is timed
    std::int32_t firstStory = 0, lastStory = 0;            // the stories that are of this kind
    bool hasReward = false;                                // what the game server has promised
    bool isSnowballs = false;  // its players fight each other, and who leaves has lost
    bool isTutorial = false;   // nobody loses it
    bool hasEquipmentAbilities =
        true;  // on the mounts that players wear, beside their pets and suits' skills
    bool hasCustomPresentation = false;  // it brings its own music and signs
    bool hasAuroras = true;
    bool offersTreasures = true;  // in cleared rooms

    // By their place in the run: doors that are open at once, and those that wait for more than the
    // last enemy's fall, as the last recorded player's do where fights are timed. Drawn rooms are
    // open where there is nothing to fight.
    std::vector<int> openDoors, waitingDoors;

    // Adds the chapter that directs it to the scene's object, before the first room is built.
    void (*addStory)(Object& scene) = nullptr;
};

const BattleKind& KindOf(Role role, const MatchData& match, std::int32_t story);
