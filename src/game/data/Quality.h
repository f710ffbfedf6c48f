#pragma once
#include <cstdint>

// Qualities of items, gems and treasures.
namespace Quality {
enum : std::int32_t { Plain = 1, Rare, Epic, Legendary };
}
