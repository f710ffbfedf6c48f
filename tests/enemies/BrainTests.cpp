#include <doctest/doctest.h>

#include "tests/enemies/Arena.h"

// What it does, each with the seconds that it takes.
static std::string Watch(Arena& arena, const Enemy& enemy, double seconds) {
    std::string story, last = enemy.brain.Doing();
    const Clock& clock = arena.battle.server.app.loop.clock;
    double since = clock.time;
    arena.battle.RunUntil(
        [&] {
            if (const std::string now = enemy.brain.Doing(); now != last) {
                char line[64];
                std::snprintf(line, sizeof line, "%s %.1f, ", last.c_str(), clock.time - since);
                story += line;
                last = now;
                since = clock.time;
            }
            return false;
        },
        seconds);
    return story + last;
}

TEST_CASE("a stone comes near, rolls over the player and rests") {
    Arena arena;
    Enemy& stone = arena.Add(101, 9);
    CHECK(Watch(arena, stone, 3.5).starts_with("walk 0.8, windup Dash 1.0, strike Dash 1.0, "));
    const glm::vec3 after = stone.transform.position;
    CHECK(glm::length(after - arena.Place(1)) < 2);
    for (int client : {0, 1})
        CHECK(glm::length(arena.At(client, stone).transform.position - after) < 0.1f);

    stone.Freeze(ControlLoss::Stone, true);
    CHECK(Watch(arena, stone, 2).ends_with("stone"));
    CHECK(stone.transform.position == after);
    stone.Freeze(ControlLoss::Stone, false);
    CHECK(Watch(arena, stone, 3).find("strike Dash 1.0") != std::string::npos);
}
