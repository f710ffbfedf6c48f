#include <doctest/doctest.h>

#include <glm/gtc/matrix_transform.hpp>

#include "engine/core/ResourceFolder.h"
#include "engine/screen/3d/Pose.h"

// Checks the rules that the game expects of every model, generated or made by hand.
TEST_CASE("every model follows the rules") {
    const auto check = [](const Model& model) -> std::string {
        const Skeleton& skeleton = model.skeleton;
        if (skeleton.bones.size() > 64) return "the model has more than 64 bones";
        const auto bones = PlaceBones(skeleton, SampleClip(skeleton, nullptr, 0));
        for (const glm::mat4& moved : SkinMatrices(skeleton, bones))
            for (int column = 0; column < 4; ++column)
                if (distance(moved[column], glm::mat4(1)[column]) > 0.001f)
                    return "the rest pose moves the skin";

        std::size_t inward = 0, faces = 0;
        for (const SubMesh& piece : model.subMeshes) {
            const Mesh& mesh = piece.mesh;
            faces += mesh.indices.size() / 3;
            for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
                const Vertex &a = mesh.vertices[mesh.indices[i]],
                             &b = mesh.vertices[mesh.indices[i + 1]],
                             &c = mesh.vertices[mesh.indices[i + 2]];
                const glm::vec3 face = cross(c.position - a.position, b.position - a.position);
                inward += dot(face, a.normal + b.normal + c.normal) < -1e-7f;
            }
        }
        if (inward > faces / 50) return "more than 2 % of the faces point inwards";

        const int left = skeleton.FindBone("L_hand");
        if (left >= 0 && bones[left][3].x > 0) return "the left hand is on the right";
        if (skeleton.FindBone("root_top") >= 0)
            for (const char* socket : {"M_WepPos", "L_WepPos", "R_WepPos"})
                if (skeleton.FindBone(socket) < 0)
                    return std::string("the model has no bone ") + socket;
        return "";
    };
    int models = 0;
    for (const char* group : {"look", "character", "environment", "vfx"}) {
        const Archive archive(ResourceFolder() / "AssetBundles" / group);
        for (const Archive::Entry& entry : archive.Entries()) {
            if (!entry.name.starts_with("model/")) continue;
            ++models;
            CAPTURE(entry.name);
            CHECK(check(ReadModel(entry.bytes)) == "");
        }
    }
    CHECK(models > 300);
}

TEST_CASE("a damaged model file causes a ContentError") {
    const Archive archive(ResourceFolder() / "AssetBundles/look");
    const ByteView whole = *archive.Find("model/Head12");
    CHECK_THROWS_AS(ReadModel(whole.first(10)), ContentError);
    CHECK_THROWS_AS(ReadModel(whole.first(whole.size() / 2)), ContentError);
    std::vector<std::byte> other(whole.begin(), whole.end());
    std::fill(other.begin() + 40, other.begin() + 80, std::byte(' '));
    CHECK_THROWS_AS(ReadModel(other), ContentError);
}
