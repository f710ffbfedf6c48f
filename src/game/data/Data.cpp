#include "game/data/Data.h"

#include "game/data/StructMe.h"

Data::Data() : accountStorage(std::make_unique<Property<MyAccount>>()), account(*accountStorage) {}
Data::~Data() = default;
