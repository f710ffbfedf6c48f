#pragma once
#include <cstddef>

std::size_t NextTypeNumber();

// Types are numbered from 0 as they are asked for, so that what is kept for each is found at once.
template <class T>
std::size_t TypeNumber() {
    static const std::size_t number = NextTypeNumber();
    return number;
}
