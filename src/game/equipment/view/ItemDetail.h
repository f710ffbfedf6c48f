#pragma once
class App;
struct LookItem;
struct StructUser;

// Opens an alert about an item of the signed-in player. They can equip or unequip it there, and
// change its gems.
void ShowMyItem(App& app, const LookItem& item);

// Opens an alert about an equipped item of another player. It also describes the item's gems.
void ShowItemOfPlayer(App& app, const LookItem& item, const StructUser& owner);

void ShowMyGem(App& app, const LookItem& gem);
