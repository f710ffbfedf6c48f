#include <doctest/doctest.h>

#include "game/battle/fighters/HitAreas.h"
#include "simulation/EmptyBattle.h"

namespace {

struct Duel {
    Character& Add(int kind) {
        Character& character = battle.Add(kind);
        character.attribute.final.bodyRadius = 0.5f;
        return character;
    }

    App app;
    EmptyBattle battle{app};
    Character &player = Add(EmptyBattle::player), &enemy = Add(EmptyBattle::enemy);
    glm::vec3& target = enemy.transform.position;
};

}  // namespace

TEST_CASE("attacks reach as far as the defender's body") {
    Duel duel;
    Transform& attacker = duel.player.transform;
    auto at = [&](float x, float y, float z) -> const Character& {
        duel.target = glm::vec3(x, y, z);
        return duel.enemy;
    };

    CHECK(IsInCircle(attacker, at(2.5f, 9, 0), 2));
    CHECK(!IsInCircle(attacker, at(2.51f, 0, 0), 2));
    duel.enemy.transform.scale = glm::vec3(2);
    CHECK(IsInCircle(attacker, at(2.51f, 0, 0), 2));
    duel.enemy.transform.scale = glm::vec3(1);

    CHECK(IsInRectangle(2, 4, attacker, at(1.4f, 0, 2)));
    CHECK(!IsInRectangle(2, 4, attacker, at(1.6f, 0, 2)));
    CHECK(IsInRectangle(2, 4, attacker, at(0, 0, -0.4f)));
    CHECK(!IsInRectangle(2, 4, attacker, at(0, 0, -0.6f)));
    CHECK(!IsInRectangle(2, 4, attacker, at(1.4f, 0, 4.4f)));  // beyond a rounded corner
    attacker.SetYaw(90);
    CHECK(IsInRectangle(2, 4, attacker, at(4.4f, 0, 0.9f)));
    CHECK(!IsInRectangle(2, 4, attacker, at(0, 0, 4)));
    attacker.SetYaw(0);

    const auto aside = [&](float distance) -> const Character& {  // 60 degrees
        return at(distance * 0.8660254f, 0, distance / 2);
    };
    CHECK(IsInUmbrella(attacker, aside(1.9f), 90, 5));  // its body is seen under 15.2 degrees
    CHECK(!IsInUmbrella(attacker, aside(2), 90, 5));
    CHECK(!IsInUmbrella(attacker, at(0, 0, 5.6f), 90, 5));
    CHECK(IsInUmbrella(attacker, at(0, 0, -0.4f), 90, 5));  // inside its body
    CHECK(IsInUmbrella(attacker, at(0, 0, 0), 10, 0));
}

TEST_CASE("what counts as an attack from behind") {
    Duel duel;
    duel.target = glm::vec3(5, 0, 5);  // looks along z
    duel.player.transform.position = glm::vec3(5, 0, 3);
    CHECK(IsInUmbrellaBack90(duel.player, duel.enemy));
    duel.player.transform.position = glm::vec3(5 + 1.732f, 0, 4);  // 60 degrees off
    CHECK(!IsInUmbrellaBack90(duel.player, duel.enemy));
    CHECK(IsInUmbrellaBack180(duel.player, duel.enemy));
    duel.player.transform.SetYaw(180);  // the enemy is 60 degrees off its back
    CHECK(IsInUmbrellaBack90(duel.enemy, duel.player));
}

TEST_CASE("points and angles around a fighter") {
    const glm::vec3 self(1, 1, 2);
    const auto isAt = [](glm::vec3 point, float x, float z) {
        return glm::distance(point, glm::vec3(x, 1, z)) < 1e-4f;
    };
    CHECK(isAt(GetPoint(self, {5, 4, 2}, 10), 9, 2));  // the climb takes its share of the way
    CHECK(isAt(GetPoint(self, self, 10), 1, 2));
    CHECK(Position2Angle(self, {1, 0, 7}) == doctest::Approx(90));
}
