#include "tests/evening/RandomEvening.h"

TEST_CASE(
    "while three friends act at random, no purchase is lost or made twice, and no action hangs") {
    RunWithSeeds(20, [](int seed, bool isVerbose) {
        RandomEvening evening(seed, isVerbose);
        evening.Play();
        if (isVerbose || !evening.foundFaults.empty())
            std::printf("RandomEvening %d\n%s", seed, evening.log.c_str());
        CHECK(evening.foundFaults == "");
    });
}
