#include "game/data/Data.h"

#include "engine/core/ShippingBuild.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"

Data::Data()
    : isProduction(IsShippingBuild()),
      accountStorage(std::make_unique<Property<MyAccount>>()),
      account(*accountStorage) {}
Data::~Data() = default;

std::int32_t Data::MyUserId() const { return me ? me->userId : 0; }
