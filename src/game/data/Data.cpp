#include "game/data/Data.h"

#include "game/data/StructMe.h"

Data::Data() : held(std::make_unique<Property<StructMe>>()), account(*held) {}
Data::~Data() = default;
