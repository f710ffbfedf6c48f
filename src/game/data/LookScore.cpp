#include "game/data/LookScore.h"

#include "game/data/EquipmentRows.h"
#include "game/data/Looks.h"
#include "game/data/Quality.h"
#include "game/data/Tables.h"

int GetScore(const GemMeta& gem) {
    return gem.quality == Quality::Legendary ? 20 : gem.quality == Quality::Epic ? 10 : 0;
}

int GetScore(const Tables& tables, const LookItem& item) {
    const LookScoreMeta* row = GetLookScore(tables, FillInQuality(tables, item));
    int score = row ? row->score : 0;
    for (const std::int32_t id : item.attachGems)
        if (const GemMeta* gem = tables.FindGem(id)) score += GetScore(*gem);
    return score;
}
