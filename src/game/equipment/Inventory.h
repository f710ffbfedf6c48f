#pragma once
#include <vector>

struct GemItem;
struct LookItem;
class Tables;

// Return the player's items and gems in the order in which screens show them.

enum class ItemOrder { BySuit, ByPosition };
std::vector<LookItem> SortItems(const Tables& tables, std::vector<LookItem> items, ItemOrder order);

// Returns the kinds of gems of which the loadout `scheme` has at least `minCount` unused fragments.
// 100 fragments are one gem.
std::vector<LookItem> GetUnusedGems(const Tables& tables, const std::vector<GemItem>& gems,
                                    int scheme, int minCount);
