#include <doctest/doctest.h>

#include "engine/core/Archive.h"
#include "engine/screen/3d/Model.h"
#include "forge/models/GeneratedModel.h"
#include "forge/models/Glb.h"
#include "tests/TestFolder.h"

static const std::string start =
    "group look\n"
    "part beast\n"
    "bone root - 0 .5 0\n"
    "bone L_ear root .2 .3 0\n";

static Model Make(const std::string& text) {
    TestFolder folder;
    ModelBook book{Palette(folder.Write("palette.txt", "red ff0000\nblue 0000ff\n"))};
    book.Read(folder.Write("beasts.look", start + text));
    const ModelRecipe& recipe = book.models.at(0);
    const std::string file = ToGlb(GenerateModel(book.palette, recipe), recipe.clips);
    return ReadModel(std::as_bytes(std::span(file)));
}

TEST_CASE("a model description generates both sides of a body") {
    const Model model = Make(
        "model cat like beast\n"
        "soft .05\n"
        "ball root red 0 0 0 .3\n"
        "hard\n"
        "ball L_ear blue 0 .1 0 .1\n"
        "ball root blue .25 0 .2 .05 one\n"
        "clip idle 2\n"
        "0 L_ear 0 0 0\n"
        ".5 LR_ear 0 0 30\n");
    glm::vec3 low(9), high(-9);
    int blueLeft = 0, blueRight = 0;
    for (const SubMesh& piece : model.subMeshes)
        for (const Vertex& v : piece.mesh.vertices) {
            low = min(low, v.position);
            high = max(high, v.position);
            if (v.colour.b > v.colour.r) ++(v.position.x < 0 ? blueLeft : blueRight);
        }
    CHECK(low.y == doctest::Approx(0).epsilon(0.01));  // its feet are on the ground
    CHECK(low.x == doctest::Approx(-high.x).epsilon(0.05));
    CHECK(blueLeft > blueRight);  // both ears are blue, and a single blue ball is on the left
    CHECK(blueRight > 0);

    const Skeleton& skeleton = model.skeleton;
    REQUIRE(skeleton.FindClip("idle"));
    CHECK(skeleton.FindClip("idle")->length == 2);
    const int left = skeleton.FindBone("L_ear"), right = skeleton.FindBone("R_ear");
    const BonePose* middle =
        &skeleton.clips[0].poses[skeleton.clips[0].frames / 2 * skeleton.bones.size()];
    CHECK(middle[left].turn.z == doctest::Approx(-middle[right].turn.z));
    CHECK(std::abs(middle[left].turn.z) > 0.2f);
}

TEST_CASE("errors in a model description name the line and column") {
    struct {
        const char *text, *fault;
    } faults[] = {
        {"model cat like beast\nball root red 0 0 0\n", "beasts.look:6:19: too few numbers"},
        {"model cat like dog\n", "beasts.look:5:16: there is no model or part dog above this line"},
        {"model cat like beast\nball root red 0 0 0 1 shiny\n",
         "beasts.look:6:23: unknown option shiny"},
        {"model cat like beast\nball tail red 0 0 0 1\n",
         "beasts.look:6:6: the model has no bone tail"},
        {"model cat like beast\n\nball root green 0 0 0 1\n",
         "beasts.look:7:6: unknown colour green"},
    };
    for (const auto& [text, fault] : faults) {
        std::string told;
        try {
            Make(text);
        } catch (const ContentError& error) {
            told = error.what();
        }
        CHECK(told.ends_with(fault));
        if (!told.ends_with(fault)) MESSAGE(told);
    }
}
