#pragma once
#include <glm/glm.hpp>

// Where the labels stand that follow fighters over the screen: bars, numbers, bubbles. Points are
// pixels from the lower left corner, with their depth; offsets are pixels of a screen 1242 wide.
struct ScreenArea {
    float width = 0, height = 0;
    float unit = 0;                       // one dp
    float topInset = 0, bottomInset = 0;  // taken by the phone itself
    bool isTall = false;
};

glm::vec3 ComputeLabelPosition(const ScreenArea& screen, glm::vec3 character, glm::vec2 offset);

// The same, kept on the screen with a bubble of that size, whose foot is in its middle.
glm::vec3 ComputeBubblePosition(const ScreenArea& screen, glm::vec3 talker, glm::vec2 offset,
                                glm::vec2 size);

// Moves two bubbles apart of which one would cover the other. Both stay on the screen.
struct BubbleLayout {
    glm::vec3 foot;
    glm::vec2 size;
};
void SeparateBubbles(const ScreenArea& screen, BubbleLayout& left, BubbleLayout& right);

// One frame of a label that glides to its place: that of the player whom the camera follows.
glm::vec3 SmoothLabelPosition(glm::vec3 label, glm::vec3 place, float seconds);
