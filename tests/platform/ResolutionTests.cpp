#include <doctest/doctest.h>

#include "game/platform/ResolutionController.h"

TEST_CASE("weak devices render the world at a lower resolution") {
    struct {
        DeviceSpecs device;
        float expectedScale;
    } phones[] = {
        {{6143, 1536, 2500}, 0.66667f},
        {{6144, 1536, 2500}, 0.84375f},
        {{8192, 3072, 2501}, 1},
        {{12000, 6000, 3100}, 1},
    };
    for (const auto& phone : phones)
        CHECK(ComputeRenderScale(phone.device, {}) == phone.expectedScale);
}

TEST_CASE("vivo phones are recognised by their device name") {
    CHECK(IsVivoPhone("VIVO X100"));
    CHECK(!IsVivoPhone(""));
}
