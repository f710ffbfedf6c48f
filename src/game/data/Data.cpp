#include "game/data/Data.h"

#include "game/data/StructMe.h"

Data::Data() : held(std::make_unique<Property<MyAccount>>()), account(*held) {}
Data::~Data() = default;
