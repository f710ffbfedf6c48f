#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "game/battle/run/Role.h"

class Storage;

// What a developer has changed for battles on this machine. It counts where one plays alone; the
// rooms not in stories.
class Config {
public:
    void DebugMode(const Storage& storage, Role role);  // takes what was stored

    static void SetLevel(Storage& storage, bool willMock, int level, std::string_view list);
    static std::vector<std::int32_t> ParseRooms(
        std::string_view list);                          // 3,7; what is no number: not
    void SetEnemyAttack(Storage* storage, bool willOn);  // servers have none, and forget it

    bool willMock = false;               // the next two count
    int levelMock = 0;                   // the map to play
    std::vector<std::int32_t> listMock;  // its rooms; none: as drawn
    bool willEnemyAttack = true;

    // What the match button starts at once, in place of a search; of stories this one.
    std::optional<ModeType> mode;
    int story = 1;
};
