#include <doctest/doctest.h>

#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/setup/Config.h"
#include "game/data/Data.h"
#include "simulation/EmptyBattle.h"

namespace {

struct TwoFighters {
    Character& AddFighter(int kind) {
        Character& character = battle.AddFighter(kind);
        character.attribute.final.bodyRadius = 0.5f;
        return character;
    }

    App app;
    EmptyBattle battle{app};
    Character &player = AddFighter(EmptyBattle::playerCharacterId),
              &enemy = AddFighter(EmptyBattle::enemyCharacterId);
    glm::vec3& enemyPosition = enemy.transform.position;
};

}  // namespace

TEST_CASE("an attack hits if its area touches the defender's body") {
    TwoFighters duel;
    Transform& attacker = duel.player.transform;
    auto placeEnemyAt = [&](float x, float y, float z) -> const Character& {
        duel.enemyPosition = glm::vec3(x, y, z);
        return duel.enemy;
    };

    CHECK(IsInCircle(attacker, placeEnemyAt(2.5f, 9, 0), 2));
    CHECK(!IsInCircle(attacker, placeEnemyAt(2.51f, 0, 0), 2));
    duel.enemy.transform.scale = glm::vec3(2);
    CHECK(IsInCircle(attacker, placeEnemyAt(2.51f, 0, 0), 2));
    duel.enemy.transform.scale = glm::vec3(1);

    CHECK(IsInRectangle(2, 4, attacker, placeEnemyAt(1.4f, 0, 2)));
    CHECK(!IsInRectangle(2, 4, attacker, placeEnemyAt(1.6f, 0, 2)));
    CHECK(IsInRectangle(2, 4, attacker, placeEnemyAt(0, 0, -0.4f)));
    CHECK(!IsInRectangle(2, 4, attacker, placeEnemyAt(0, 0, -0.6f)));
    // The enemy's round body does not touch the corner of the attack's area.
    CHECK(!IsInRectangle(2, 4, attacker, placeEnemyAt(1.4f, 0, 4.4f)));
    attacker.SetYaw(90);
    CHECK(IsInRectangle(2, 4, attacker, placeEnemyAt(4.4f, 0, 0.9f)));
    CHECK(!IsInRectangle(2, 4, attacker, placeEnemyAt(0, 0, 4)));
    attacker.SetYaw(0);

    // Places the enemy 60 degrees to the side of the attacker.
    const auto placeEnemyAside = [&](float distance) -> const Character& {
        return placeEnemyAt(distance * 0.8660254f, 0, distance / 2);
    };
    // The enemy's body covers 15.3 degrees to each side, so it reaches into the fan-shaped attack
    // area.
    CHECK(IsInSector(attacker, placeEnemyAside(1.9f), 90, 5));
    CHECK(!IsInSector(attacker, placeEnemyAside(2), 90, 5));
    CHECK(!IsInSector(attacker, placeEnemyAt(0, 0, 5.6f), 90, 5));
    // The attacker stands inside the target's body.
    CHECK(IsInSector(attacker, placeEnemyAt(0, 0, -0.4f), 90, 5));
    CHECK(IsInSector(attacker, placeEnemyAt(0, 0, 0), 10, 0));
}

TEST_CASE("a hit counts as an attack from behind if the attacker is near the defender's back") {
    TwoFighters duel;
    duel.enemyPosition = glm::vec3(5, 0, 5);  // the enemy faces along the z axis
    duel.player.transform.position = glm::vec3(5, 0, 3);
    CHECK(IsAttackerBehindDefender(duel.player, duel.enemy));
    // The player is now 60 degrees away from the enemy's back.
    duel.player.transform.position = glm::vec3(5 + 1.732f, 0, 4);
    CHECK(!IsAttackerBehindDefender(duel.player, duel.enemy));
    CHECK(IsAttackerInRearHalf(duel.player, duel.enemy));
    // Now the enemy is 60 degrees from the player's back, which is near enough for enemies.
    duel.player.transform.SetYaw(180);
    CHECK(IsAttackerBehindDefender(duel.enemy, duel.player));
}

TEST_CASE("the point at a given distance towards a target, and the angle to it, are correct") {
    const glm::vec3 self(1, 1, 2);
    const auto isAt = [](glm::vec3 point, float x, float z) {
        return glm::distance(point, glm::vec3(x, 1, z)) < 1e-4f;
    };
    // The height counts as part of the distance.
    CHECK(isAt(GetPointTowards(self, {5, 4, 2}, 10), 9, 2));
    CHECK(isAt(GetPointTowards(self, self, 10), 1, 2));
    CHECK(GetYawFromTo(self, {1, 0, 7}) == doctest::Approx(0));
    CHECK(GetYawFromTo(self, {4, 0, 2}) == doctest::Approx(90));
}
