#pragma once
#include "engine/screen/3d/Model.h"
#include "engine/screen/Gl.h"

// A 3D model on the graphics card, with the bones that move it. Any number of objects can show the
// same model.
class GpuModel {
public:
    static constexpr std::size_t maxBones = 64;

    // What the model is used for. Only figures have outlines, and flat models cast no shadow:
    // leaving these out saves time when the model is loaded.
    enum ModelPurpose { Actor, Prop, FlatSurface };
    explicit GpuModel(Model model, ModelPurpose use = Actor);  // throws ContentError

    struct ModelSection {  // a part of the model that is drawn with one call
        int firstIndex = 0, indexCount = 0;
        int textureIndex = -1;
    };

    const Skeleton skeleton;
    glm::vec3 middle{0}, halfSize{0};  // middle and half size of the box around the model
    std::vector<ModelSection> sections;
    ModelSection shadowSection;   // the whole model with few triangles, for shadows
    ModelSection outlineSection;  // the whole model with more triangles than in `shadowSection`
    std::vector<GlTexture> textures;
    GlVertexArray vertexArray;

private:
    GlBuffer vertexBuffer, indexBuffer;
};
