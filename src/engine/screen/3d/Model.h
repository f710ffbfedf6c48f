#pragma once
#include <string_view>

#include "engine/core/Archive.h"
#include "engine/screen/3d/Mesh.h"

// A 3D model in memory. The world and all models have left-handed coordinates: x points right, y up
// and z forward.

struct AnimationClip {
    std::string name;
    float duration = 0;           // seconds
    int frameCount = 0;           // number of poses, at equal intervals from start to end
    std::vector<BonePose> poses;  // index: frame * number of bones + bone
};

struct Skeleton {
    std::vector<Bone> bones;
    std::vector<glm::mat4> inverseBindMatrices;  // from model to bone coordinates, in the rest pose
    std::vector<AnimationClip> clips;

    int FindBoneIndex(std::string_view name) const;  // -1 if there is no such bone
    const AnimationClip* FindClip(std::string_view name) const;
};

struct SubMesh {  // the part of a 3D model that has one material
    std::string material;
    glm::vec3 tint{1};  // colour factor that the game can change, such as for hair or skin
    Mesh mesh;
    std::vector<std::byte> image;  // PNG or JPEG file with the texture; usually empty
};

struct Model {
    Skeleton skeleton;
    std::vector<SubMesh> subMeshes;
};

// Reads binary glTF 2.0: meshes with colours or one texture, skins, clips. Throws ContentError.
Model ReadModel(ByteView file);

// Adds the meshes of `garment` to `body`. Bones with the same name are treated as the same bone.
void MergeGarmentIntoBody(Model& body, const Model& garment);
