#pragma once
#include <vector>

#include "engine/screen/Gl.h"

// A picture to draw into instead of the window. The interface shows it as any texture: its first
// row is the lowest, and its colours are multiplied by their alpha.
class RenderTarget {
public:
    // Four samples a pixel make smooth edges, one is the quickest.
    explicit RenderTarget(glm::ivec2 size, int samples = 4);

    void Begin();   // what is drawn now lands here
    void Finish();  // and from now on where it did before

    void Copy(glm::ivec2 from, glm::ivec2 to) const;  // its corners there
    std::vector<glm::u8vec4> Pixels() const;          // the highest row first

    const glm::ivec2 size;
    const GlTexture texture;

private:
    GlFramebuffer picture, sampled;  // the second only with several samples
    GlRenderbuffer colours, depths;
    int before = 0;  // what was drawn into when it began
};
