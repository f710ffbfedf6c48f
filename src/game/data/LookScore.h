#pragma once
#include "game/data/LookItem.h"

struct GemMeta;
class Tables;

// The equipment score: one number for the strength of gems and items.
int GetScore(const GemMeta& gem);
int GetScore(const Tables& tables, const LookItem& item);  // includes the item's gems

// `equipLook` is a list with an optional LookItem for each equipment slot.
template <class Looks>
int GetEquippedLooksScore(const Tables& tables, const Looks& equipLook) {
    int score = 0;
    for (const std::optional<LookItem>& item : equipLook)
        if (item) score += GetScore(tables, *item);
    return score;
}
