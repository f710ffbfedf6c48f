#pragma once
#include "game/data/ItemScheme.h"
#include "game/data/StructUser.h"

class App;

// Opens another player's profile. `loadout` chooses which of their equipment is shown. After a
// battle, `battleSnapshot` is the player as seen there, because the equipment may have changed
// since.
void OpenProfile(App& app, int userId, ItemSchemeType loadout = ItemSchemeType::Equip,
                 std::shared_ptr<StructUser> battleSnapshot = {});
