#include "game/photos/CropFrame.h"

#include <algorithm>

// Minimum scale while fingers touch the screen. Afterwards ClampToLimits makes it at least 1.
static constexpr float smallest = 0.2f;

static glm::vec2 Fit(glm::vec2 picture, float side) {
    return picture * (side / std::min(picture.x, picture.y));
}

CropFrame::CropFrame(glm::ivec2 picture, float side)
    : picture(picture), side(side), fitted(Fit(picture, side)) {}

void CropFrame::Move(glm::vec2 way) { middle += way; }

void CropFrame::Zoom(float times, glm::vec2 around) {
    const float next = std::max(scale * times, smallest);
    middle = around + (middle - around) * (next / scale);
    scale = next;
}

void CropFrame::ClampToLimits() {
    const float next = std::clamp(scale, 1.0f, maxScale);
    middle *= next / scale;
    scale = next;
    const glm::vec2 room = (DisplaySize() - side) / 2.0f;
    middle = glm::clamp(middle, -room, room);
}

CropFrame::CropRegion CropFrame::GetCropRegion() const {
    // Number of image pixels for each pixel on the screen
    const float pixels = float(picture.x) / DisplaySize().x;
    const glm::ivec2 size = glm::min(glm::ivec2(side * pixels + 0.01f), picture);
    const glm::vec2 corner = (DisplaySize() - side) / 2.0f - glm::vec2(middle.x, -middle.y);
    return {glm::clamp(glm::ivec2(corner * pixels), glm::ivec2(0), picture - size), size};
}
