#include <epoxy/gl.h>

#include "bench/Areas.h"
#include "bench/Bars.h"
#include "engine/anim/Animator.h"
#include "engine/core/Share.h"
#include "engine/screen/Window.h"
#include "engine/screen/stage/Figure.h"
#include "engine/screen/stage/RunningEffect.h"
#include "game/combat/view/DressedFigure.h"
#include "game/levels/PassGrids.h"
#include "game/levels/view/RoomView.h"

// A crowded room as a phone shows it.
void BenchStage(Bars& bars) {
    const std::filesystem::path share = ShareFolder();
    App app;
    Window& window = app.Provide<Window>(app, Window::Settings{.offscreen = true});
    auto& assets = app.Provide<AssetGroups>(share / "AssetBundles", false, app.log);
    assets.InitDependence();
    assets.LoadABFromBattleScene(1);
    app.Provide<Models>(assets);
    const Palette& palette = app.Provide<Palette>(share / "Palette.txt");
    app.Provide<Effects>(share / "Effects.txt", palette);
    app.Provide<RoomPieces>(share / "RoomPieces.txt");
    app.Provide<RoomLooks>(share / "RoomLooks.txt", palette);

    Stage& stage = app.root.AddChild("battle").Add<Stage>();
    const PassGrids grids(share / "PassGrids.txt");
    const RoomSite site{.map = 1, .id = 5, .seed = 1, .grid = grids.Maps().at(1).at(5)};
    Object& room = stage.object.AddChild("room");
    room.Add<Transform>();
    room.Add<RoomView>(site);
    const glm::vec3 middle(1.5f * float(site.grid.rows[0].size()), 0,
                           -1.5f * float(site.grid.rows.size()));
    stage.camera.eye = middle + glm::vec3(0, 40, -40);

    constexpr const char* kinds[] = {"101", "110", "113", "126", "132", "102"};
    const Machines machines(share / "Machines.txt");
    for (int i = 0; i < 22; ++i) {
        Object& fighter = stage.object.AddChild("fighter");
        fighter.Add<Transform>(middle + glm::vec3(i % 5 * 2 - 4, 0, i / 5 * 2 - 4));
        const std::string name = i < 2 ? "player" : kinds[i % std::size(kinds)];
        fighter.Add<Animator>(machines.Get(name));
        if (i < 2)
            fighter.Add<DressedFigure>().Dress({}, nullptr);
        else
            fighter.Add<Figure>(app.Get<Models>().Get(Models::Character, name));
    }

    constexpr int frames = 60;
    const double time = BestTime([&] {
        for (int frame = 0; frame < frames; ++frame) {
            app.Frame();
            stage.Draw(window.size.Get());
            glFinish();
        }
    });
    bars.AtMost("a picture of a room with 22 figures, 540 x 960", time / frames, 1000 / 60.0, "ms");
}
