#pragma once
#include <cstddef>
#include <vector>

class App;
struct LookItem;

// Items from chests that the player has not seen yet, saved in the phone's storage.
std::vector<LookItem> LoadUnseenItems(const App& app);
void AddUnseenItems(const App& app, const std::vector<LookItem>& items);
// Removes the first `count` items. Call this when the player has seen them.
void RemoveSeenItems(const App& app, std::size_t count);
