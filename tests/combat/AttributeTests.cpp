#include <doctest/doctest.h>

#include "game/battle/fighters/Attribute.h"

TEST_CASE("health keeps its share when its maximum changes") {
    Attribute attribute;
    attribute.original.hpMax = 1000;
    attribute.Init();
    CHECK(attribute.final.hpCurrent == 1000);
    attribute.final.hpCurrent = 500;
    attribute.multi.hpMax = 0.25f;
    attribute.Refresh();
    CHECK(attribute.final.hpMax == 1250);
    CHECK(attribute.final.hpCurrent == 625);
    attribute.multi.hpMax = -2;
    attribute.Refresh();
    CHECK(attribute.final.hpMax == 1);
    CHECK(attribute.final.hpCurrent == 1);
}

TEST_CASE("bonuses round to even halves and stay within bounds") {
    Attribute attribute;
    attribute.original = {.hpMax = 1,
                          .attack = 205,
                          .weapon = 207,
                          .defense = 2'000'000'000,
                          .attackSpeed = 1,
                          .speed = 10,
                          .petAttackSpeed = 0.5f};
    attribute.multi = {.attack = -0.5f, .weapon = -0.5f, .defense = 9, .speed = 0.5f};
    attribute.add = {.attackSpeed = 4, .petAttackSpeed = 0.8f};
    attribute.Init();
    CHECK(attribute.final.attack == 102);
    CHECK(attribute.final.weapon == 104);
    CHECK(attribute.final.defense == 2'147'483'647);
    CHECK(attribute.final.attackSpeed == 4);
    CHECK(attribute.final.speed == 14);
    CHECK(attribute.final.petAttackSpeed == 1);
    attribute.add.attackSpeed = -3;
    attribute.Refresh();
    CHECK(attribute.final.attackSpeed > 0);
}
