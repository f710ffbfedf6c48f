#include <GLES3/gl3.h>
#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "engine/screen/3d/AdaptiveQuality.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/RunningEffect.h"
#include "engine/screen/3d/Stage.h"
#include "engine/screen/Window.h"

namespace {

// An app with an offscreen window and the game's models.
struct Theatre {
    Theatre()
        : window(app.Provide<Window>(app, Window::Settings{.size = {64, 64}, .offscreen = true})),
          assets(app.Provide<AssetGroups>(ResourceFolder() / "AssetBundles", false, app.log)) {
        assets.InitDependence();
        assets.LoadABFromBattleScene(0);
        app.Provide<Models>(assets);
        const Palette palette(ResourceFolder() / "Palette.txt");
        app.Provide<Effects>(ResourceFolder() / "Effects.txt", palette);
    }

    Stage& Open() {
        Stage& stage = app.root.AddChild("scene").Add<Stage>();
        stage.camera.eye = {0, 10, -10};
        return stage;
    }

    App app;
    Window& window;
    AssetGroups& assets;
};

// Returns how much of each quarter of the picture is covered, in per cent: upper left, upper right,
// lower left, lower right.
std::array<int, 4> Covered(const RenderTarget& surface) {
    std::array<int, 4> count{};
    const auto pixels = surface.Pixels();
    const glm::ivec2 size = surface.size;
    for (int y = 0; y < size.y; ++y)
        for (int x = 0; x < size.x; ++x)
            count[y * 2 / size.y * 2 + x * 2 / size.x] += pixels[y * size.x + x].a > 127;
    for (int& quarter : count) quarter = quarter * 400 / (size.x * size.y);
    return count;
}

int LivingGlObjects() {
    int living = 0;
    for (unsigned name = 1; name < 4000; ++name)
        living += glIsTexture(name) + glIsBuffer(name) + glIsVertexArray(name) +
                  glIsFramebuffer(name) + glIsRenderbuffer(name) + glIsProgram(name) +
                  glIsShader(name);
    return living;
}

}  // namespace

TEST_CASE("a model is drawn at its position and nowhere else") {
    Theatre theatre;
    Stage& stage = theatre.Open();
    stage.atmosphere.hasSky = false;
    RenderTarget surface({80, 80});
    Object& bear = stage.object.AddChild("bear");
    auto& transform = bear.Add<Transform>(glm::vec3(1.5f, 0, 1.5f));
    bear.Add<ModelRenderer>(theatre.app.Get<Models>().Get(Models::Character, "127"));

    stage.Draw(surface);
    auto covered = Covered(surface);
    CHECK(covered[1] > 10);  // upper right quarter: the bear is to the right and far away
    CHECK(covered[0] + covered[2] + covered[3] == 0);

    transform.position = {-1.5f, 0, -1.5f};
    stage.Draw(surface);
    covered = Covered(surface);
    CHECK(covered[2] > 10);
    CHECK(covered[1] + covered[3] == 0);

    bear.SetActive(false);
    stage.Draw(surface);
    CHECK(Covered(surface) == std::array<int, 4>{});
}

TEST_CASE("a floor of many tiles fills the picture without gaps") {
    Theatre theatre;
    Stage& stage = theatre.Open();
    stage.atmosphere.hasSky = false;
    Model block;
    Mesh& mesh = block.subMeshes.emplace_back().mesh;
    mesh.vertices = {{{-3, 0, -3}}, {{-3, 0, 3}}, {{3, 0, 3}}, {{3, 0, -3}}};
    mesh.indices = {0, 2, 1, 0, 3, 2};
    const auto shape = std::make_shared<const GpuModel>(std::move(block), GpuModel::Flat);
    for (int z = -12; z <= 12; z += 6)
        for (int x = -12; x <= 12; x += 6) {
            Object& piece = stage.object.AddChild("floor");
            piece.Add<Transform>(glm::vec3(x, 0, z));
            piece.Add<ModelRenderer>(shape).kind = ModelInstance::Ground;
        }
    RenderTarget surface({80, 80});
    for (float along = 0; along < 6; along += 0.25f) {
        stage.camera.eye = {along, 10, along - 10};
        stage.Draw(surface);
        CHECK(Covered(surface) == std::array{100, 100, 100, 100});
    }
}

TEST_CASE("a player's outline is visible behind trees and see-through enemies only") {
    Theatre theatre;
    Stage& stage = theatre.Open();
    auto& models = theatre.app.Get<Models>();
    Object& player = stage.object.AddChild("player");
    player.Add<Transform>(glm::vec3(0, 0, 1.3f));
    ModelRenderer& figure = player.Add<ModelRenderer>(models.Get(Models::Character, "127"));
    Object& tree = stage.object.AddChild("tree");
    tree.Add<Transform>();
    ModelRenderer& cover = tree.Add<ModelRenderer>(models.Get(Models::Environment, "Tree"));
    cover.kind = ModelInstance::Prop;

    RenderTarget surface({80, 80});
    // Counts the pixels that change when the player becomes visible behind props.
    const auto changed = [&] {
        figure.isVisibleBehindProps = false;
        stage.Draw(surface);
        const auto before = surface.Pixels();
        figure.isVisibleBehindProps = true;
        stage.Draw(surface);
        const auto after = surface.Pixels();
        int count = 0;
        for (std::size_t i = 0; i < after.size(); ++i)  // a difference of 1 is a rounding error
            count += std::abs(int(after[i].g) - int(before[i].g)) > 1;
        return count;
    };
    CHECK(changed() > 100);
    cover.kind = ModelInstance::Actor;
    CHECK(changed() == 0);
    cover.isSeeThrough = true;
    CHECK(changed() > 100);
    player.Find<Transform>()->position.z = -2.2f;
    CHECK(changed() == 0);
}

TEST_CASE("the outline of an arm moves with the arm") {
    Theatre theatre;
    Stage& stage = theatre.Open();
    stage.atmosphere.hasSky = false;
    Model model;
    model.skeleton.bones = {{"body"}, {"arm", 0}};
    model.skeleton.inverseBindMatrices.assign(2, glm::mat4(1));
    const BonePose still, aside{.move = {2.6f, 0, 0}};
    model.skeleton.clips = {{"idle", 1, 2, {still, aside, still, aside}}};
    for (std::uint8_t bone : {0, 1}) {  // two pyramids that touch at x = -1.3, one for each bone
        const float left = bone == 0 ? -1.8f : -1.3f;
        Mesh& mesh = model.subMeshes.emplace_back().mesh;
        for (glm::vec3 corner : {glm::vec3(0, 0, 0),
                                 {0.5f, 0, 0},
                                 {0, 0, 0.5f},
                                 {0.5f, 0, 0.5f},
                                 {0.25f, 0.5f, 0.25f}})
            mesh.vertices.push_back(
                {.position = corner + glm::vec3(left, 0, 0), .joints = glm::u8vec4(bone, 0, 0, 0)});
        for (std::uint32_t i : {0, 1, 4, 1, 3, 4, 3, 2, 4, 2, 0, 4}) mesh.indices.push_back(i);
        for (std::uint32_t i : {1, 0, 4, 3, 1, 4, 2, 3, 4, 0, 2, 4}) mesh.indices.push_back(i);
    }
    Object& object = stage.object.AddChild("figure");
    object.Add<ModelRenderer>(std::make_shared<const GpuModel>(std::move(model)));
    theatre.app.Frame();
    RenderTarget surface({80, 80});
    stage.Draw(surface);
    const auto pixels = surface.Pixels();
    const auto count = [&](int from, int to) {
        int seen = 0;
        for (int y = 0; y < 80; ++y)
            for (int x = from; x < to; ++x) seen += pixels[y * 80 + x].a > 127;
        return seen;
    };
    CHECK(count(0, 30) > 20);
    CHECK(count(30, 50) == 0);
    CHECK(count(50, 80) > 20);
}

TEST_CASE("an object in a hand moves with the hand") {
    Theatre theatre;
    Stage& stage = theatre.Open();
    auto& models = theatre.app.Get<Models>();
    Object& player = stage.object.AddChild("player");
    player.Add<Transform>(glm::vec3(5, 0, 0)).SetYaw(180);
    Object& hand =
        player.Add<ModelRenderer>(models.Get(Models::Look, "Player")).BoneSocket("R_WepPos");
    auto& sword = hand.AddChild("sword").Add<Transform>(glm::vec3(0, 0, 0.3f));
    const glm::vec3 at = hand.Find<Transform>()->WorldPosition();
    CHECK(at.x < 4.9f);  // the player faces the camera, so the right hand appears on the left
    CHECK(distance(at, sword.WorldPosition()) == doctest::Approx(0.3f));
    for (int i = 0; i < 40; ++i) theatre.app.Frame();
    // The idle animation moves the hand.
    CHECK(distance(at, hand.Find<Transform>()->WorldPosition()) > 0.001f);
}

TEST_CASE("overlapping warning zones of the same colour share one outline") {
    const auto dashes = [](const std::vector<ActiveWarningZone>& zones) {
        std::vector<Particle> fills, dashes;
        EmitZoneParticles(zones, fills, dashes);
        return dashes;
    };
    const ActiveWarningZone circle{.zone = {.size = 3}, .place = {-2, 0, 0}, .progress = 0.5f};
    ActiveWarningZone other = circle;
    CHECK(dashes({circle, other}).size() == dashes({circle}).size());

    const ActiveWarningZone shapes[] = {
        {.zone = {.size = 3}, .place = {2, 0, 0}, .progress = 0.5f},
        {.zone = {.kind = WarningZone::Box, .size = 6, .widthOrAngle = 2},
         .place = {-2, 0, 0},
         .progress = 0.5f},
        {.zone = {.kind = WarningZone::Fan, .size = 6, .widthOrAngle = 90},
         .place = {-2, 0, 0},
         .progress = 0.5f},
    };
    for (const ActiveWarningZone& shape : shapes) {
        const std::size_t whole = dashes({circle}).size() + dashes({shape}).size();
        const std::vector<Particle> around = dashes({circle, shape});
        CHECK(around.size() < whole);
        CHECK(std::ranges::all_of(around, [&](const Particle& dash) {
            return distance(dash.place, circle.place) > 2.8f;
        }));
        other = shape;
        other.zone.colour = {0, 0, 1};
        CHECK(dashes({circle, other}).size() == whole);
    }
}

TEST_CASE("an effect's object is destroyed after its duration") {
    Theatre theatre;
    Stage& stage = theatre.Open();
    RunningEffect* effect = PlayEffect(stage.object, "SparkParticle", {});
    REQUIRE(effect);
    StageFrame frame;
    effect->Show(frame);
    CHECK(frame.particles.size() > 0);
    const WeakRef<Object> object = effect->object;
    for (int i = 0; i < 60; ++i) theatre.app.Frame();
    CHECK(!object);
    theatre.app.log.write = [](std::string_view) {};
    CHECK(!PlayEffect(stage.object, "NoSuchEffect", {}));

    const std::weak_ptr coin = theatre.app.Get<Models>().Get(Models::Effect, "Coin");
    CHECK(!coin.expired());  // the model stays in memory, so that the next coin appears at once
    theatre.assets.UnloadABFromBattleScene();
    CHECK(coin.expired());
}

TEST_CASE("a paused effect continues at the same speed, and a second pause is ignored") {
    Theatre theatre;
    RunningEffect& effect = *PlayEffect(theatre.Open().object, "SickleSlash", {});
    effect.speed = 0.5f;
    const auto play = [&](int frames) {
        const float before = effect.moment.age;
        for (int i = 0; i < frames; ++i) theatre.app.Frame();
        return effect.moment.age - before;
    };
    play(2);
    effect.PauseFor(0.1);
    effect.PauseFor(1);
    CHECK(play(5) == 0);
    play(2);
    CHECK(play(10) == doctest::Approx(5 / 60.0));
}

TEST_CASE("anti-aliasing is reduced only after a whole second of low frame rates") {
    using enum Stage::AntiAliasing;
    Theatre theatre;
    Stage& stage = theatre.Open();
    auto& rate = stage.object.Add<AdaptiveQuality>();
    struct {
        int pictures;
        double apart;
        Stage::AntiAliasing then;
    } times[] = {
        {200, 1 / 60.0, Multisample}, {70, 1, Multisample},         {3, 0.15, Multisample},
        {177, 1 / 60.0, Multisample}, {10, 1 / 40.0, Multisample},  {150, 1 / 60.0, Multisample},
        {61, 1 / 45.0, PostProcess},  {300, 1 / 60.0, PostProcess}, {60, 1 / 45.0, Off},
        {60, 1 / 45.0, Off},
    };
    double now = 1000;
    for (const auto& time : times) {
        for (int i = 0; i < time.pictures; ++i) rate.Count(now += time.apart);
        CHECK(stage.antiAliasing == time.then);
    }
}

TEST_CASE("destroyed stages leave no GPU objects behind") {
    Theatre theatre;
    int before = 0;
    for (int round = 0; round < 20; ++round) {
        Stage& stage = theatre.Open();
        auto& models = theatre.app.Get<Models>();
        for (const char* name : {"113", "127", "113"})
            stage.object.AddChild(name).Add<ModelRenderer>(models.Get(Models::Character, name));
        PlayEffect(stage.object, "Hannyas", {});
        RenderTarget portrait({50 + round, 40}), plain({30, 60}, 1);
        stage.Draw(portrait);
        stage.Draw(plain);
        stage.antiAliasing = Stage::AntiAliasing(round % 3);
        stage.Draw(theatre.window.size.Get());
        stage.object.Destroy();
        theatre.app.Frame();
        // Without the 10 objects of `portrait` and `plain`, which still exist here.
        const int living = LivingGlObjects() - 10;
        if (round > 0) CHECK(living == before);
        before = living;
    }
    CHECK(glGetError() == GL_NO_ERROR);
}
