#pragma once
#include <memory>

struct AchievementItem;
struct AchievementMeta;
class Data;
struct ItemRaw;
struct LookItem;
struct StructMe;
struct StructUser;
struct StructUserRaw;
class Tables;

// Converts a player from the form that the game server sends. `scheme` is the loadout to equip. For
// other players, pass 1: the game server sends their selected loadout as the first one.
std::shared_ptr<StructUser> UserDataNormalize(const Tables& tables, const StructUserRaw& source,
                                              int scheme);

void UpdateSignedInUser(const Tables& tables, const StructMe& account, Data& data);

inline constexpr const char* notEnteredText = "还没想好";

std::string InfoDataCity(const Tables& tables, int city);   // names of the province and the city
std::string InfoDataCity1(const Tables& tables, int city);  // only the province

// Converts a row of the table. The result has no `createTime`.
AchievementItem ToAchievementItem(const AchievementMeta& row);

// Converts an item that a chest, a purchase or a gift has given.
LookItem Convert2LookItem(const Tables& tables, const ItemRaw& item);
