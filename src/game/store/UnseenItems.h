#pragma once
#include "game/data/StructUser.h"

class App;

// What has come out of chests, until the player has seen it to its last piece: a battle or a dead
// line may come between. It lies with the stored values, so that it outlasts the app.
std::vector<LookItem> LoadUnseenItems(const App& app);
void AddUnseenItems(const App& app, const std::vector<LookItem>& pieces);
void RemoveSeenItems(const App& app, std::size_t pieces);  // so many of them, from the first
