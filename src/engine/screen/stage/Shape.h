#pragma once
#include "engine/screen/Gl.h"
#include "engine/screen/stage/Model.h"

// A model as the graphics card holds it, in one buffer, with the bones that move it. Any number of
// things can show it.
class GpuModel {
public:
    static constexpr std::size_t mostBones = 64;

    // Only figures have outlines, and flat things throw no shadow: without these it is made sooner.
    enum Use { Figure, Prop, Flat };
    explicit GpuModel(Model model, Use use = Figure);  // throws ContentError

    struct Section {  // drawn by one call
        int first = 0, count = 0;
        int texture = -1;
    };

    const Skeleton skeleton;
    glm::vec3 middle{0}, half{0};  // of a box around it
    std::vector<Section> sections;
    Section coarse;    // all of it with fewer triangles, for shadows
    Section outlined;  // the same for outlines, less coarse
    std::vector<GlTexture> textures;
    GlVertexArray array;

private:
    GlBuffer vertices, indices;
};
