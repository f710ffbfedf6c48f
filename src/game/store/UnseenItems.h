#pragma once
#include <cstddef>
#include <vector>

class App;
struct LookItem;

// Items that came out of chests, but that the player has not seen completely, for example because
// of a battle or a lost connection. They are saved in the phone's storage, so that they survive a
// restart.
std::vector<LookItem> LoadUnseenItems(const App& app);
void AddUnseenItems(const App& app, const std::vector<LookItem>& items);
// Removes the first `count` items from the phone's storage, because the player has seen them.
void RemoveSeenItems(const App& app, std::size_t count);
