#include "tests/evening/RandomEvening.h"

TEST_CASE("random evenings of three friends: nothing is lost, duplicated or endless") {
    PlayEvenings(20, [](int seed, bool isVerbose) {
        RandomEvening evening(seed, isVerbose);
        evening.Play();
        if (isVerbose || !evening.faults.empty())
            std::printf("RandomEvening %d\n%s", seed, evening.log.c_str());
        CHECK(evening.faults == "");
    });
}
