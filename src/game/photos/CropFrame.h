#pragma once
#include <glm/glm.hpp>

// A picture that is moved and zoomed behind a square frame, which it always covers once the fingers
// are gone. Places are pixels from the middle of the frame, y up.
class CropFrame {
public:
    CropFrame(glm::ivec2 picture, float side);

    static constexpr float maxScale = 1.5f;  // where zooming comes to rest

    void Move(glm::vec2 way);
    void Zoom(float times, glm::vec2 around);  // what lies there stays there
    void ClampToLimits();                      // back within the limits

    glm::vec2 DisplaySize() const { return fitted * scale; }  // its size on the screen

    // What lies in the frame, in the picture's own pixels from its top left.
    struct CropRegion {
        glm::ivec2 from, size;
    };
    CropRegion GetCropRegion() const;

    glm::vec2 middle{0};  // of the picture
    float scale = 1;      // 1: it just covers the frame

private:
    const glm::ivec2 picture;
    const float side;
    const glm::vec2 fitted;
};
