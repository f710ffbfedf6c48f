#pragma once
#include "game/store/OpenChest.h"

// Opens a chest or a gift, or buys an offer, with an animation: first a card for each item, then an
// overview of all items. If the player has unseen items from earlier chests, only those are shown,
// and no chest is opened.
void ShowGacha(App& app, GachaType type, int index, bool allOpen = false, int guildId = 0);
void ShowUnseenItems(App& app);
