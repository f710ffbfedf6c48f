#include "game/photos/CropFrame.h"

#include <algorithm>

// Minimum scale while fingers touch the screen. Afterwards ClampCropFrame makes it at least 1.
static constexpr float minScaleWhileTouched = 0.2f;

static glm::vec2 FitToFrame(glm::vec2 imageSize, float side) {
    return imageSize * (side / std::min(imageSize.x, imageSize.y));
}

CropFrame::CropFrame(glm::ivec2 imageSize, float side)
    : imageSize(imageSize), side(side), minImageDisplaySize(FitToFrame(imageSize, side)) {}

void CropFrame::Move(glm::vec2 movement) { middle += movement; }

void CropFrame::Zoom(float factor, glm::vec2 fixedPoint) {
    const float newScale = std::max(scale * factor, minScaleWhileTouched);
    middle = fixedPoint + (middle - fixedPoint) * (newScale / scale);
    scale = newScale;
}

void CropFrame::ClampCropFrame() {
    const float newScale = std::clamp(scale, 1.0f, maxScale);
    middle *= newScale / scale;
    scale = newScale;
    const glm::vec2 maxDistance = (DisplaySize() - side) / 2.0f;
    middle = glm::clamp(middle, -maxDistance, maxDistance);
}

CropFrame::CropRegion CropFrame::GetCropRegion() const {
    const float imagePixelsPerScreenPixel = float(imageSize.x) / DisplaySize().x;
    const glm::ivec2 size =
        glm::min(glm::ivec2(side * imagePixelsPerScreenPixel + 0.01f), imageSize);
    const glm::vec2 corner = (DisplaySize() - side) / 2.0f - glm::vec2(middle.x, -middle.y);
    return {
        glm::clamp(glm::ivec2(corner * imagePixelsPerScreenPixel), glm::ivec2(0), imageSize - size),
        size};
}
