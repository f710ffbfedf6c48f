#pragma once
#include <functional>
#include <string>

class Alert;
class App;
struct LookItem;
struct StructUser;

// Opens an alert that describes an item: the player's own one if they have it, otherwise a new one.
// Returns null if this version of the game does not know the item.
Alert* ShowLookItemInfoAlert(App& app, const LookItem& lookItem, const std::string& button = "好",
                             std::function<void()> onClick = {});

// Returns the player's own copy of an item, whether it is equipped or not. Null if they have none.
const LookItem* FindOwnedItem(const StructUser& user, const LookItem& lookItem);
inline bool ItemHasGot(const StructUser& user, const LookItem& lookItem) {
    return FindOwnedItem(user, lookItem);
}
