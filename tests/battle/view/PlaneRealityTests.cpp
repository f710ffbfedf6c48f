#include <doctest/doctest.h>

#include "engine/screen/3d/ModelRenderer.h"
#include "game/battle/run/stories/view/PlaneReality.h"
#include "simulation/EmptyBattle.h"
#include "tests/battle/view/OffscreenClient.h"

TEST_CASE("the capsules below the glass road float up and down") {
    OffscreenClient client;
    EmptyBattle battle(client.app);
    battle.scene.Add<Stage>();
    Object& scenery = battle.scene.AddChild("scenery");
    scenery.Add<PlaneReality>();
    const auto getShownHeight = [&] {
        VisibleObjects frame;
        scenery.Child("Pods")->Find<ModelRenderer>()->AddToFrame(frame);
        return frame.models.at(0).worldMatrix[3].y;
    };
    client.Play(0.1);
    const float height = getShownHeight();
    client.Play(2);
    CHECK(std::abs(getShownHeight() - height) > 0.2f);
    CHECK(client.log == "");
}
