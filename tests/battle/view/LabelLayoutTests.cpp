#include <doctest/doctest.h>

#include "engine/core/Easing.h"
#include "game/battle/fighters/view/LabelLayout.h"

static const ScreenMeasurements phoneScreen{
    .width = 621, .height = 1100, .unit = 10, .bottomInset = 20};

TEST_CASE("labels above fighters follow them and stay on the screen") {
    CHECK(ComputeLabelPosition(phoneScreen, {100, 200, 7}, {40, 60}) == glm::vec3(120, 280, 7));
    ScreenMeasurements tallScreen = phoneScreen;
    tallScreen.isTallScreen = true;
    CHECK(ComputeLabelPosition(tallScreen, {100, 200, 7}, {40, 60}) == glm::vec3(120, 230, 7));

    const glm::vec2 bubble(200, 100);
    struct {
        glm::vec3 speakerPosition, expectedPosition;
    } bubbles[] = {{{300, 500, 7}, {300, 550, 7}},
                   {{-400, 500, 7}, {110, 550, 7}},
                   {{900, 0, 7}, {511, 320, 7}},
                   {{300, 2000, 7}, {300, 930, 7}}};
    for (const auto& [speakerPosition, expectedPosition] : bubbles)
        CHECK(ComputeBubblePosition(phoneScreen, speakerPosition, {0, 0}, bubble) ==
              expectedPosition);
}

TEST_CASE("the speech bubbles of two players side by side do not overlap") {
    struct {
        // Bottom centres of two bubbles, which are 200 and 100 wide, and both 50 high.
        glm::vec2 leftBubblePosition, rightBubblePosition;
        float expectedLeftX, expectedRightX;
    } pairs[] = {{{300, 500}, {310, 500}, 225, 385}, {{300, 500}, {300, 549}, 220, 380},
                 {{300, 500}, {300, 550}, 300, 300}, {{200, 500}, {400, 500}, 200, 400},
                 {{110, 500}, {120, 500}, 110, 270}, {{560, 500}, {561, 500}, 401, 561}};
    for (const auto& [leftBubblePosition, rightBubblePosition, expectedLeftX, expectedRightX] :
         pairs) {
        BubbleLayout leftBubble{{leftBubblePosition, 0}, {200, 50}},
            rightBubble{{rightBubblePosition, 0}, {100, 50}};
        SeparateBubbles(phoneScreen, leftBubble, rightBubble);
        CHECK(leftBubble.bubbleBottomCentre == glm::vec3(expectedLeftX, leftBubblePosition.y, 0));
        CHECK(rightBubble.bubbleBottomCentre ==
              glm::vec3(expectedRightX, rightBubblePosition.y, 0));
    }
}

TEST_CASE("Slerp interpolates between two points along an arc") {
    const glm::vec3 midpoint = Slerp({2, 0, 0}, {0, 0, 4}, 0.5f);
    CHECK(glm::distance(midpoint, {2.12132f, 0, 2.12132f}) < 1e-4f);
    CHECK(glm::length(Slerp({2, 0, 0}, {-2, 0, 0}, 0.5f)) == doctest::Approx(2));
    CHECK(Slerp({0, 0, 0}, {2, 0, 0}, 0.5f) == glm::vec3(1, 0, 0));
    CHECK(Slerp({1, 0, 0}, {3, 0, 0}, 7) == glm::vec3(3, 0, 0));
}
