#include "game/battle/run/stories/GuildWarInfo.h"

#include <algorithm>
#include <cmath>

#include "engine/core/Rounding.h"

static constexpr int perDefender = GuildWarInfo::perDefender;

static int AttackOf(const GuildWarInfo& attack, const GuildWarProgress& progress) {
    const int most = perDefender * static_cast<int>(attack.defenders.size());
    const int left = static_cast<int>(std::floor(progress.defenderHealth * perDefender));
    const int total = (*progress.defender + 1) * perDefender - left;
    return std::max(std::min(total, most) - attack.attackScore, 0);
}

GuildWarScore ScoreOf(const GuildWarInfo& attack, const GuildWarProgress& progress) {
    if (!progress.defender) return {0, perDefender, std::to_string(perDefender)};
    GuildWarScore score{.attack = AttackOf(attack, progress)};
    float before = 1;
    int sum = 0;
    for (int i = attack.FirstStanding(); i <= *progress.defender; ++i) {
        int part = 0;
        if (const std::optional<float>& health = progress.health.at(i)) {
            if (i == *progress.defender) {
                score.defense = std::clamp(Rounded((1 - *health) * perDefender), 0, perDefender);
                part = score.defense - sum;
            } else {
                part = Rounded((before - *health) * perDefender);
            }
            sum += part;
            before = *health;
        }
        if (!score.defenseDetail.empty()) score.defenseDetail += '+';
        score.defenseDetail += std::to_string(part);
    }
    return score;
}
