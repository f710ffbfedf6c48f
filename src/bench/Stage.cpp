#include "bench/Areas.h"
#include "bench/Bars.h"
#include "bench/Phone.h"
#include "engine/anim/Animator.h"
#include "engine/core/Share.h"
#include "engine/screen/stage/Figure.h"
#include "game/combat/view/DressedFigure.h"
#include "game/levels/PassGrids.h"
#include "game/levels/view/RoomView.h"
#include "game/levels/view/StageServices.h"

namespace {

glm::vec3 AddRoom(Stage& stage) {
    const PassGrids grids(ShareFolder() / "PassGrids.txt");
    const RoomSite site{.map = 1, .id = 5, .seed = 1, .grid = grids.Maps().at(1).at(5)};
    Object& room = stage.object.AddChild("room");
    room.Add<Transform>();
    room.Add<RoomView>(site);
    return glm::vec3(site.grid.Width(), 0, -site.grid.Height()) * 1.5f;  // its middle
}

// Two players and twenty enemies of six kinds.
void AddFighters(Stage& stage, glm::vec3 middle, const Machines& machines) {
    constexpr const char* kinds[] = {"101", "110", "113", "126", "132", "102"};
    Models& models = stage.app.Get<Models>();
    for (int i = 0; i < 22; ++i) {
        Object& fighter = stage.object.AddChild("fighter");
        fighter.Add<Transform>(middle + glm::vec3(i % 5 * 2 - 4, 0, i / 5 * 2 - 4));
        const std::string kind = i < 2 ? "player" : kinds[i % std::size(kinds)];
        fighter.Add<Animator>(machines.Get(kind));
        if (i < 2)
            fighter.Add<DressedFigure>().Dress({}, nullptr);
        else
            fighter.Add<Figure>(models.Get(Models::Character, kind));
    }
}

}  // namespace

// A crowded room as a phone shows it.
void BenchStage(Bars& bars) {
    Phone phone;
    phone.assets.LoadABFromBattleScene(1);
    ProvideStage(phone.app);
    Stage& stage = phone.app.root.AddChild("battle").Add<Stage>();
    const glm::vec3 middle = AddRoom(stage);
    const Machines machines(ShareFolder() / "Machines.txt");
    AddFighters(stage, middle, machines);
    stage.camera.eye = middle + glm::vec3(0, 40, -40);

    const double time = phone.PictureTime([&] { stage.Draw(phone.window.size.Get()); });
    bars.AtMost("a picture of a room with 22 figures, 540 x 960", time, 1000 / 60.0, "ms");
}
