#include "game/battle/treasures/Moments.h"

static constexpr Treasure rows[] = {
    {132, {.weapon = 0.1f, .petAttackSpeed = 0.12f}, {.weapon = 0.1f, .petAttackSpeed = 0.03f}}};
constinit const Family unicorn = rows;
