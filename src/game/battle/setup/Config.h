#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

class Storage;
enum class ModeType;
struct Role;

// A developer's settings for battles on this machine. Clients use the stored settings only for
// battles of a single player. Stories have their own map and rooms, so they ignore the settings for
// these.
class Config {
public:
    void DebugMode(const Storage& storage, Role role);  // loads a developer's stored settings

    // Stores the map and the ids of the rooms, such as "3,7", that a developer has chosen. Battles
    // use them only if `willMock` is true.
    static void SetLevel(Storage& storage, bool willMock, int mapNumber, std::string_view roomIds);
    // Parses room ids such as "3,7". Entries that are not numbers are skipped.
    static std::vector<std::int32_t> ParseRoomIds(std::string_view roomIds);
    // Switches the attacks of enemies on or off, and stores this setting for later battles.
    // `storage` is null on servers, which do not store it.
    void SetEnemyAttack(Storage* storage, bool willOn);

    bool willMock = false;  // whether mockMapNumber and mockRoomIds are used
    int mockMapNumber = 0;
    // Ids of the rooms to play; if empty, they are chosen at random.
    std::vector<std::int32_t> mockRoomIds;
    bool willEnemyAttack = true;

    // For tests and developers: the match button starts a battle in this mode, without a search for
    // other players.
    std::optional<ModeType> modeOverride;
    int storyOverride = 1;  // number of the story to play if `modeOverride` is a story mode
};
