#include "game/data/Data.h"

#include "engine/core/ShippingBuild.h"
#include "game/data/MyAccount.h"

Data::Data()
    : isProduction(IsShippingBuild()),
      accountStorage(std::make_unique<Property<MyAccount>>()),
      account(*accountStorage) {}
Data::~Data() = default;
