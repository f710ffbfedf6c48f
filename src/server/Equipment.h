#pragma once
#include "server/PlayerRecords.h"

class Tables;

// Others see how strong the equipment in use is.
void CountEquipScore(const Tables& tables, PlayerRecord& player);
