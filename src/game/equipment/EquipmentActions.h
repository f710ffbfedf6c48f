#pragma once
#include "game/account/Account.h"

// What the signed-in player does with equipment and gems, in the loadout in use. While they look
// for a battle, all of that stays as it is, and they are told so.

bool CheckCanChange(const App& app, std::string_view what);
void EquipItem(App& app, int id, ItemType type);
void UnequipItem(App& app, ItemType type);  // but never the weapon
void UseLoadout(App& app, int scheme, ItemSchemeType purpose);

// Places count from 0. Without one, the gem takes the first that is free.
Task<Response<>> InlayGem(App& app, int id, ItemType type, int gem,
                          std::optional<int> gemSlot = {});
Task<Response<>> UnInlayGem(App& app, int id, ItemType type, int gemSlot);
