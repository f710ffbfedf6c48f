#include <doctest/doctest.h>

#include "engine/core/Archive.h"
#include "engine/screen/3d/Model.h"
#include "forge/models/GeneratedModel.h"
#include "forge/models/Glb.h"
#include "tests/TestFolder.h"

static const std::string fileStart =
    "group look\n"
    "part beast\n"
    "bone root - 0 .5 0\n"
    "bone L_ear root .2 .3 0\n";

static Model MakeModel(const std::string& text) {
    TestFolder folder;
    ModelRecipeBook book{Palette(folder.Write("palette.txt", "red ff0000\nblue 0000ff\n"))};
    book.Read(folder.Write("beasts.look", fileStart + text));
    const ModelRecipe& recipe = book.models.at(0);
    const std::string file = ToGlb(GenerateModel(book.palette, recipe), recipe.clips);
    return ReadModel(std::as_bytes(std::span(file)));
}

static glm::vec3 GetCorner(const Mesh& mesh, std::size_t index) {
    return mesh.vertices[mesh.indices[index]].position;
}

// Returns the next corner of the same triangle.
static glm::vec3 GetNextCorner(const Mesh& mesh, std::size_t index) {
    return GetCorner(mesh, index % 3 == 2 ? index - 2 : index + 1);
}

TEST_CASE("parts of a 3D model that are described for one side are mirrored to the other side") {
    const Model model = MakeModel(
        "model cat like beast\n"
        "soft .05\n"
        "ball root red 0 0 0 .3\n"
        "hard\n"
        "ball L_ear blue 0 .1 0 .1\n"
        "ball root blue .25 0 .2 .05 one\n"
        "clip idle 2\n"
        "0 L_ear 0 0 0\n"
        ".5 LR_ear 0 0 30\n");
    glm::vec3 minCorner(9), maxCorner(-9);
    int blueLeft = 0, blueRight = 0;
    for (const SubMesh& subMesh : model.subMeshes)
        for (const Vertex& vertex : subMesh.mesh.vertices) {
            minCorner = min(minCorner, vertex.position);
            maxCorner = max(maxCorner, vertex.position);
            if (vertex.colour.b > vertex.colour.r) ++(vertex.position.x < 0 ? blueLeft : blueRight);
        }
    CHECK(minCorner.y == doctest::Approx(0).epsilon(0.01));  // the model's feet are on the ground
    CHECK(minCorner.x == doctest::Approx(-maxCorner.x).epsilon(0.05));
    // There is a blue ear on each side of the model, and another blue ball only on the left.
    CHECK(blueLeft > blueRight);
    CHECK(blueRight > 0);

    const Skeleton& skeleton = model.skeleton;
    REQUIRE(skeleton.FindClip("idle"));
    CHECK(skeleton.FindClip("idle")->duration == 2);
    const int left = skeleton.FindBoneIndex("L_ear"), right = skeleton.FindBoneIndex("R_ear");
    const BonePose* middlePose =
        &skeleton.clips[0].poses[skeleton.clips[0].frameCount / 2 * skeleton.bones.size()];
    CHECK(middlePose[left].rotation.z == doctest::Approx(-middlePose[right].rotation.z));
    CHECK(std::abs(middlePose[left].rotation.z) > 0.2f);
}

TEST_CASE("error messages about a model description contain the line and column") {
    struct {
        const char *text, *expectedError;
    } faults[] = {
        {"model cat like beast\nball root red 0 0 0\n",
         "beasts.look:6:19: this shape needs more numbers to describe its size"},
        {"model cat like dog\n", "beasts.look:5:16: there is no model or part dog above this line"},
        {"model cat like beast\nball root red 0 0 0 1 shiny\n",
         "beasts.look:6:23: unknown option shiny"},
        {"model cat like beast\nball tail red 0 0 0 1\n",
         "beasts.look:6:6: the model has no bone tail"},
        {"model cat like beast\n\nball root green 0 0 0 1\n",
         "beasts.look:7:6: unknown colour green"},
        {"model cat like beast\nstill except fly\n",
         "beasts.look:6:14: the other model has no clip fly"},
    };
    for (const auto& [text, expectedError] : faults) {
        std::string message;
        try {
            MakeModel(text);
        } catch (const ContentError& error) {
            message = error.what();
        }
        CHECK(message.ends_with(expectedError));
        if (!message.ends_with(expectedError)) MESSAGE(message);
    }
}

TEST_CASE("the mesh of a cape is closed, because its dark outline would have gaps at open edges") {
    const Model model = MakeModel(
        "model hero like beast\n"
        "hard\n"
        "spin root red 0 0 0 .4 -.6 .2 .1 sides 7 arc 112 248 one\n");
    const Mesh& mesh = model.subMeshes.at(0).mesh;
    // Each edge must belong to two triangles, which list its ends in opposite order.
    const auto countEdges = [&](glm::vec3 from, glm::vec3 to) {
        int count = 0;
        for (std::size_t i = 0; i < mesh.indices.size(); ++i)
            count += distance(GetCorner(mesh, i), from) < 1e-4f &&
                     distance(GetNextCorner(mesh, i), to) < 1e-4f;
        return count;
    };
    int openEdgeCount = 0;
    for (std::size_t i = 0; i < mesh.indices.size(); ++i)
        openEdgeCount += countEdges(GetNextCorner(mesh, i), GetCorner(mesh, i)) == 0;
    CHECK(openEdgeCount == 0);
}
