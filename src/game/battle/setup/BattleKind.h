#pragma once
#include <cstdint>
#include <vector>

class Object;
enum class SpawnLayout;
struct MatchData;
struct Role;

enum class ResultUIType {  // how the battle ended for the player
    NONE,
    WIN,
    WINTIRED,
    WINHOST,
    WINRANK,
    LOSE,
    LOSEBOSS,
    LOSERANK,
    WINGUILDWAR,  // any result of an attack in the guild war
    WINFRIENDPK,
    LOSEFRIENDPK,
};

// Enemies are stronger against two players, and bosses are weaker in stories.
enum class Party { OnePlayer, TwoPlayers, Story };

// The rules that differ between kinds of battles, one object for each kind. Code reads these fields
// instead of checking which kind it is.
struct BattleKind {
    const char* name;

    // Where the rooms come from: chosen at random by the seed, listed in the table of stories, or
    // the single arena for snowball fights.
    enum class RoomSelection { Random, Listed, Arena } rooms;
    SpawnLayout spawnLayout;
    Party party;
    ResultUIType resultIfWon, resultIfLostInLastRoom, resultIfLost;

    // Battle: the server ends the battle after BattleData::timeServerLife. Fight: the player dies
    // when the time is up; see TimedFight.
    enum class TimeLimitScope { None, Battle, Fight } timeLimit{};
    // Stories with numbers in this range are battles of this kind.
    std::int32_t firstStoryNumber = 0, lastStoryNumber = 0;
    bool hasReward = false;  // whether players can earn the reward that the game server promises
    // The players fight each other, and a player who leaves has lost.
    bool isSnowballFight = false;
    bool isTutorial = false;  // the first story
    // Whether equipment brings its special abilities: mounts, pets and suit bonuses.
    bool hasEquipmentAbilities = true;
    bool hasCustomPresentation = false;  // plays its own music and shows no guide arrow
    bool hasAuroras = true;
    bool offersTreasures = true;

    // A door normally opens when all enemies in the room are dead. These lists contain the indexes
    // of rooms that differ.
    std::vector<int> roomsWithOpenDoor;   // only in stories: the door is open from the start
    std::vector<int> roomsWithStoryDoor;  // the story opens the door, not the death of all enemies

    // Adds a component to `scene` that runs the story. Called before the first room is built.
    void (*addStory)(Object& scene) = nullptr;
};

const BattleKind& GetBattleKind(Role role, const MatchData& match, std::int32_t story);

// Each of these functions adds the component that controls a certain story. The function is defined
// in the source file of that component.
void AddFirstStoryDirector(Object& scene);
void AddRankedDuelDirector(Object& scene);
void AddGuildWarAttackDirector(Object& scene);
