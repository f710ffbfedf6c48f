#include <doctest/doctest.h>

#include <limits>

#include "engine/core/SeededRandom.h"

using RandomNumbers = std::vector<std::int32_t>;

// The expected numbers were computed by a separate program in another language.
TEST_CASE("the random generator returns the same numbers on all platforms") {
    constexpr std::int32_t minInt = std::numeric_limits<std::int32_t>::min();
    struct {
        std::int32_t seed;
        RandomNumbers firstNumbers;
        // By then, the generator has reused its whole table.
        std::int32_t expected63rdNumber;
    } rows[] = {
        {0, {1559595546, 1755192844, 1649316166}, 1922776196},
        {1, {534011718, 237820880, 1002897798}, 259488708},
        {-12345, {143337951, 150666398, 1663795458}, 729885803},  // the sign of the seed is ignored
        {12345, {143337951, 150666398, 1663795458}, 729885803},
        {161803399, {613510103, 1016357251, 1046844936}, 1922520757},
        {minInt, {1559595546, 1755192844, 1649316172}, 1922776196},
        {minInt + 1, {1559595546, 1755192844, 1649316172}, 1922776196},
    };
    for (const auto& row : rows) {
        CAPTURE(row.seed);
        SeededRandom random(row.seed);
        for (std::int32_t expected : row.firstNumbers) CHECK(random.Next() == expected);
        for (int i = 0; i < 59; ++i) random.Next();
        CHECK(random.Next() == row.expected63rdNumber);
    }
}

TEST_CASE("random sequences and shuffles are determined by their seed") {
    CHECK(GenerateRandomSequence(12345, 19) ==
          RandomNumbers{14, 1, 2, 15, 7, 17, 13, 11, 9, 12, 10, 4, 8, 16, 3, 5, 6, 19, 18});
    RandomNumbers list{10, 20, 30, 40, 50, 60};
    Shuffle(list, 777);
    CHECK(list == RandomNumbers{30, 10, 20, 60, 50, 40});
}
