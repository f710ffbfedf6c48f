#pragma once
#include "game/data/ItemScheme.h"
#include "game/data/StructUser.h"

class App;

// Another player's page, in the equipment that they have for that purpose. A battle that is just
// over passes its own picture of the player, whose equipment may have changed since.
void OpenProfile(App& app, int userId, ItemSchemeType loadout = ItemSchemeType::Equip,
                 std::shared_ptr<StructUser> battleSnapshot = {});
