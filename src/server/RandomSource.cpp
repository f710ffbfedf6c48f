#include "server/RandomSource.h"

#include <sys/random.h>

#include <stdexcept>

RandomSource::result_type RandomSource::GetSystemRandom() {
    result_type number = 0;
    if (getrandom(&number, sizeof number, 0) != sizeof number)
        throw std::runtime_error("the system cannot provide random numbers");
    return number;
}

int RandomBelow(int limit, RandomSource& random) {
    return std::uniform_int_distribution(0, limit - 1)(random);
}
