#pragma once
#include <vector>

#include "engine/screen/Gl.h"

// A picture that a stage draws into instead of the window. The interface shows it as any texture:
// its first row is the lowest, and its colours are multiplied by their alpha.
class Surface {
public:
    // Four samples a pixel make smooth edges, one is the quickest.
    explicit Surface(glm::ivec2 size, int samples = 4);

    void Begin() const;   // what is drawn now lands here
    void Finish() const;  // makes one pixel of its samples

    void CopyToWindow(glm::ivec2 window) const;
    std::vector<glm::u8vec4> Pixels() const;  // the highest row first

    const glm::ivec2 size;
    const GlTexture texture;

private:
    GlFramebuffer picture, sampled;  // the second only with several samples
    GlRenderbuffer colours, depths;
};
