#pragma once
#include <memory>

#include "game/data/StructUser.h"
#include "game/data/StructUserRaw.h"
#include "game/data/Tables.h"

class Data;
struct ItemRaw;
struct StructMe;

// Makes the game's player of one that the game server describes. `scheme` is the loadout to show.
std::shared_ptr<StructUser> UserDataNormalize(const Tables& tables, const StructUserRaw& user,
                                              int scheme);

// Works out `data.me` from their account.
void UpdateSignedInUser(const Tables& tables, const StructMe& account, Data& data);

inline constexpr const char* undecided = "还没想好";  // in place of what players have not told

// Province and city of a city's number, or `undecided`.
std::string InfoDataCity(const Tables& tables, int city);
std::string InfoDataCity1(const Tables& tables, int city);  // the province alone

// An achievement of the table, earned by nobody.
AchievementItem ToAchievementItem(const AchievementMeta& row);

// What a chest gave.
LookItem Convert2LookItem(const Tables& tables, const ItemRaw& given);
