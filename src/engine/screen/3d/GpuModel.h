#pragma once
#include "engine/screen/3d/Model.h"
#include "engine/screen/Gl.h"

// A 3D model on the graphics card, with the bones that move it. Any number of objects can show the
// same model.
class GpuModel {
public:
    static constexpr std::size_t maxBones = 64;

    // What the model is used for. Only an Actor has an outline, and a FlatSurface casts no shadow.
    // To save time, simplified models for outlines and shadows are only made where needed.
    enum ModelPurpose { Actor, Prop, FlatSurface };
    explicit GpuModel(Model model, ModelPurpose use = Actor);  // throws ContentError

    struct ModelSection {    // a part of the model that is drawn with one call
        int firstIndex = 0;  // position of its first vertex index in the index buffer
        int indexCount = 0;
        int textureIndex = -1;  // index in `textures`; -1: no texture
    };

    const Skeleton skeleton;
    glm::vec3 middle{0};    // of the box around the model
    glm::vec3 halfSize{0};  // half the size of the box around the model
    std::vector<ModelSection> sections;
    ModelSection shadowSection;  // the whole model with few triangles, for shadows
    // The whole model, simplified for outlines and for reflections in water. It has more triangles
    // than `shadowSection`.
    ModelSection outlineSection;
    std::vector<GlTexture> textures;
    GlVertexArray vertexArray;

private:
    GlBuffer vertexBuffer, indexBuffer;
};
