#pragma once
#include <cstdint>

// Of pieces, gems and treasures.
namespace Quality {
enum : std::int32_t { Plain = 1, Rare, Epic, Legendary };
}
