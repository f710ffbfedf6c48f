#pragma once
#include <glm/glm.hpp>

// Calculates the screen positions of speech bubbles, and smooths the movement of health bars and
// damage numbers. Positions are in pixels from the lower left corner, with the depth as z. Offsets
// are in pixels of a screen that is 1242 pixels wide.

struct ScreenMeasurements {
    float width = 0, height = 0;
    float unit = 0;                       // size of one dp in pixels
    float topInset = 0, bottomInset = 0;  // pixels at the edges that the phone itself uses
    bool isTallScreen = false;
};

glm::vec3 ComputeLabelPosition(const ScreenMeasurements& screen, glm::vec3 characterPosition,
                               glm::vec2 offset);

// Like ComputeLabelPosition, but keeps a bubble of this size on the screen. The position is the
// middle of the bubble's lower edge.
glm::vec3 ComputeBubblePosition(const ScreenMeasurements& screen, glm::vec3 talkerPosition,
                                glm::vec2 offset, glm::vec2 size);

struct BubbleLayout {
    glm::vec3 bubbleBottomCentre;
    glm::vec2 size;
};
// Moves two bubbles apart if they overlap. Both stay on the screen.
void SeparateBubbles(const ScreenMeasurements& screen, BubbleLayout& left, BubbleLayout& right);

// Returns the position of a label for the next frame, on its way to the target `position`.
glm::vec3 SmoothLabelPosition(glm::vec3 current, glm::vec3 position, float seconds);
