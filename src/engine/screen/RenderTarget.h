#pragma once
#include <vector>

#include "engine/screen/Gl.h"

// An image that can be drawn into instead of the window. The interface can show its texture. The
// first row of the texture is the lowest one, and its colours are multiplied by their alpha.
class RenderTarget {
public:
    // Four samples per pixel give smooth edges; one sample is faster.
    explicit RenderTarget(glm::ivec2 size, int samples = 4);

    void BeginDrawing();
    void FinishDrawing();  // OpenGL draws into the previous target again

    // Copies the image to the current target, scaled between these two corners.
    void CopyToCurrentTarget(glm::ivec2 minCorner, glm::ivec2 maxCorner) const;
    std::vector<glm::u8vec4> ReadPixels() const;  // the top row comes first

    const glm::ivec2 size;  // pixels
    const int samples;      // per pixel
    const GlTexture texture;

private:
    // `multisampleFramebuffer` and `colourBuffer` are used only with several samples per pixel.
    GlFramebuffer framebuffer, multisampleFramebuffer;
    GlRenderbuffer colourBuffer;
    GlRenderbuffer depthBuffer;
    int previousFramebuffer = 0;
};
