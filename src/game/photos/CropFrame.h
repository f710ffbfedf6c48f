#pragma once
#include <glm/glm.hpp>

// Computes how an image is moved and zoomed behind a square frame, to choose a part of it. After
// ClampCropFrame, the image covers the whole frame. Positions are screen pixels from the middle of
// the frame, with y up.
class CropFrame {
public:
    CropFrame(glm::ivec2 imageSize, float side);

    static constexpr float maxScale = 1.5f;  // the largest scale that ClampCropFrame allows

    void Move(glm::vec2 movement);
    void Zoom(float factor, glm::vec2 fixedPoint);  // keeps the point `fixedPoint` in place
    // Changes scale and position so that the image covers the frame. Call this when the player has
    // lifted their fingers.
    void ClampCropFrame();

    glm::vec2 DisplaySize() const { return minImageDisplaySize * scale; }

    struct CropRegion {
        glm::ivec2 topLeft, size;  // in image pixels, from the top left corner of the image
    };
    CropRegion GetCropRegion() const;

    glm::vec2 middle{0};  // offset of the image's middle from the frame's middle, in screen pixels
    float scale = 1;      // 1: the smallest size at which the image covers the frame

private:
    const glm::ivec2 imageSize;
    const float side;  // width and height of the frame on the screen, in pixels
    const glm::vec2 minImageDisplaySize;
};
