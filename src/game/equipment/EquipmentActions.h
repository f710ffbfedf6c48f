#pragma once
#include "game/account/Api.h"
#include "game/data/ItemScheme.h"
#include "game/data/ItemType.h"

// Actions of the signed-in player on their equipment and gems. They change the loadout that is in
// use. While the player searches for a battle, nothing can be changed: the actions then only show
// the reason.

bool CheckCanChangeEquipment(const App& app, std::string_view subject);
void EquipItem(App& app, int id, ItemType type);
void UnequipItem(App& app, ItemType type);  // does nothing for the weapon
void UseLoadout(App& app, int scheme, ItemSchemeType purpose);

// `gemSlot` is the index of a slot whose gem is replaced. Without it, or if that slot is empty, the
// gem is put into the first free slot.
Task<Response<>> InlayGem(App& app, int id, ItemType type, int gem,
                          std::optional<int> gemSlot = {});
Task<Response<>> UnInlayGem(App& app, int id, ItemType type, int gemSlot);  // removes a gem
