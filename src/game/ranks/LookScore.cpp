#include "game/ranks/LookScore.h"

int GetScore(const GemMeta& gem) { return gem.quality == 4 ? 20 : gem.quality == 3 ? 10 : 0; }

int GetScore(const Tables& tables, const LookItem& piece) {
    const LookScoreMeta* row = GetLookScore(tables, WithQuality(tables, piece));
    int score = row ? row->score : 0;
    for (const std::int32_t id : piece.attachGems)
        if (const GemMeta* gem = tables.FindGem(id)) score += GetScore(*gem);
    return score;
}
