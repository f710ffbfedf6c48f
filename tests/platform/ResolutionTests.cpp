#include <doctest/doctest.h>

#include "game/platform/ResolutionController.h"

TEST_CASE("weak devices draw fewer pixels of the world") {
    struct {
        DeviceFacts device;
        float scale;
    } phones[] = {
        {{6143, 1536, 2500}, 0.66667f},
        {{6144, 1536, 2500}, 0.84375f},
        {{8192, 3072, 2501}, 1},
        {{12000, 6000, 3100}, 1},
    };
    for (const auto& phone : phones) CHECK(RenderScale(phone.device, {}) == phone.scale);
}

TEST_CASE("phones by vivo are known by their name") {
    CHECK(IsVivo("VIVO X100"));
    CHECK(!IsVivo(""));
}
