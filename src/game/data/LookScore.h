#pragma once
#include "game/data/Looks.h"

// How strong equipment is, in one number: what players are ranked and shown by.
int GetScore(const GemMeta& gem);
int GetScore(const Tables& tables, const LookItem& piece);  // with its gems

// Of the worn pieces, by slot; empty slots count nothing.
template <class Looks>
int GetEquippedLooksScore(const Tables& tables, const Looks& equipLook) {
    int score = 0;
    for (const std::optional<LookItem>& piece : equipLook)
        if (piece) score += GetScore(tables, *piece);
    return score;
}
