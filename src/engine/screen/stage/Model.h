#pragma once
#include <string_view>

#include "engine/core/Archive.h"
#include "engine/screen/stage/Mesh.h"

// A model as it lies in its file. World and models are left-handed: x right, y up, z ahead.

struct Clip {
    std::string name;
    float length = 0;             // seconds
    int frames = 0;               // evenly spaced, first and last included
    std::vector<BonePose> poses;  // [frame * bones + bone]
};

// Bones and what they can do.
struct Skeleton {
    std::vector<Bone> bones;
    std::vector<glm::mat4> inverseBindMatrices;  // model space to bone space in the rest pose
    std::vector<Clip> clips;

    int FindBone(std::string_view name) const;  // -1 without it
    const Clip* FindClip(std::string_view name) const;
};

struct SubMesh {
    std::string material;
    glm::vec3 tint{1};  // for the game to set: hair, skin
    Mesh mesh;
    std::vector<std::byte> image;  // a PNG or JPEG file, mostly none
};

struct Model {
    Skeleton skeleton;
    std::vector<SubMesh> subMeshes;
};

// Reads binary glTF 2.0: meshes with colours or one texture, skins, clips. Throws ContentError.
Model ReadModel(ByteView file);

// Adds the pieces of one model to another, bone by bone of the same name.
void MergeModel(Model& body, const Model& garment);
