#include <doctest/doctest.h>

#include <glm/gtc/matrix_transform.hpp>

#include "engine/core/ResourceFolder.h"
#include "engine/screen/3d/Pose.h"

TEST_CASE("every 3D model has a valid skeleton, and faces that point outwards") {
    const auto findFault = [](const Model& model) -> std::string {
        const Skeleton& skeleton = model.skeleton;
        if (skeleton.bones.size() > 64) return "the model has more than 64 bones";
        const auto bones = ComputeBoneMatrices(skeleton, GetClipPoses(skeleton, nullptr, 0));
        for (const glm::mat4& skinMatrix : ComputeSkinMatrices(skeleton, bones))
            for (int column = 0; column < 4; ++column)
                if (distance(skinMatrix[column], glm::mat4(1)[column]) > 0.001f)
                    return "the rest pose moves the skin";

        std::size_t inwardFaces = 0, faces = 0;
        for (const SubMesh& subMesh : model.subMeshes) {
            const Mesh& mesh = subMesh.mesh;
            faces += mesh.indices.size() / 3;
            for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
                const Vertex &a = mesh.vertices[mesh.indices[i]],
                             &b = mesh.vertices[mesh.indices[i + 1]],
                             &c = mesh.vertices[mesh.indices[i + 2]];
                const glm::vec3 ab = b.position - a.position, ac = c.position - a.position;
                // Positions are rounded, so triangles that are almost lines can face anywhere.
                const float tolerance = 0.05f * std::max(dot(ab, ab), dot(ac, ac));
                inwardFaces += dot(cross(ac, ab), a.normal + b.normal + c.normal) < -tolerance;
            }
        }
        if (inwardFaces > faces / 50) return "more than 2 % of the faces point inwards";

        const int leftHand = skeleton.FindBoneIndex("L_hand");
        if (leftHand >= 0 && bones[leftHand][3].x > 0) return "the left hand is on the right";
        if (skeleton.FindBoneIndex("root_top") >= 0)
            for (const char* socket : {"M_WepPos", "L_WepPos", "R_WepPos"})
                if (skeleton.FindBoneIndex(socket) < 0)
                    return std::string("the model has no bone ") + socket;
        return "";
    };
    int modelCount = 0;
    for (const char* group : {"look", "character", "environment", "vfx"}) {
        const Archive archive(ResourceFolder() / "AssetBundles" / group);
        for (const Archive::ArchiveEntry& entry : archive.Entries()) {
            if (!entry.name.starts_with("model/")) continue;
            ++modelCount;
            CAPTURE(entry.name);
            CHECK(findFault(ReadModel(entry.bytes)) == "");
        }
    }
    CHECK(modelCount > 300);
}

TEST_CASE("loading a damaged 3D model file throws a ContentError") {
    const Archive archive(ResourceFolder() / "AssetBundles/look");
    const ByteView bytes = *archive.Find("model/Head12");
    CHECK_THROWS_AS(ReadModel(bytes.first(10)), ContentError);
    CHECK_THROWS_AS(ReadModel(bytes.first(bytes.size() / 2)), ContentError);
    std::vector<std::byte> brokenBytes(bytes.begin(), bytes.end());
    std::fill(brokenBytes.begin() + 40, brokenBytes.begin() + 80, std::byte(' '));
    CHECK_THROWS_AS(ReadModel(brokenBytes), ContentError);
}
