#include <doctest/doctest.h>

#include "engine/core/Easing.h"
#include "game/battle/fighters/view/LabelLayout.h"

static const ScreenArea phone{.width = 621, .height = 1100, .unit = 10, .bottomInset = 20};

TEST_CASE("labels follow fighters and stay on the screen") {
    CHECK(ComputeLabelPosition(phone, {100, 200, 7}, {40, 60}) == glm::vec3(120, 280, 7));
    ScreenArea tall = phone;
    tall.isTall = true;
    CHECK(ComputeLabelPosition(tall, {100, 200, 7}, {40, 60}) == glm::vec3(120, 230, 7));

    const glm::vec2 bubble(200, 100);
    struct {
        glm::vec3 talker, place;
    } bubbles[] = {{{300, 500, 7}, {300, 550, 7}},
                   {{-400, 500, 7}, {110, 550, 7}},
                   {{900, 0, 7}, {511, 320, 7}},
                   {{300, 2000, 7}, {300, 930, 7}}};
    for (const auto& [talker, place] : bubbles)
        CHECK(ComputeBubblePosition(phone, talker, {0, 0}, bubble) == place);
}

TEST_CASE("the speech bubbles of two players side by side do not overlap") {
    struct {
        glm::vec2 left, right;  // bottom centres of two bubbles: 200 and 100 wide, both 50 high
        float leftThen, rightThen;
    } pairs[] = {{{300, 500}, {310, 500}, 225, 385}, {{300, 500}, {300, 549}, 220, 380},
                 {{300, 500}, {300, 550}, 300, 300}, {{200, 500}, {400, 500}, 200, 400},
                 {{110, 500}, {120, 500}, 110, 270}, {{560, 500}, {561, 500}, 401, 561}};
    for (const auto& [left, right, leftThen, rightThen] : pairs) {
        BubbleLayout one{{left, 0}, {200, 50}}, other{{right, 0}, {100, 50}};
        SeparateBubbles(phone, one, other);
        CHECK(one.foot == glm::vec3(leftThen, left.y, 0));
        CHECK(other.foot == glm::vec3(rightThen, right.y, 0));
    }
}

TEST_CASE("Slerp moves points on an arc") {
    const glm::vec3 half = Slerp({2, 0, 0}, {0, 0, 4}, 0.5f);
    CHECK(glm::distance(half, {2.12132f, 0, 2.12132f}) < 1e-4f);
    CHECK(glm::length(Slerp({2, 0, 0}, {-2, 0, 0}, 0.5f)) == doctest::Approx(2));
    CHECK(Slerp({0, 0, 0}, {2, 0, 0}, 0.5f) == glm::vec3(1, 0, 0));
    CHECK(Slerp({1, 0, 0}, {3, 0, 0}, 7) == glm::vec3(3, 0, 0));
}
