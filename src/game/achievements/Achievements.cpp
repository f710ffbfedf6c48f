#include "game/achievements/Achievements.h"

#include <algorithm>

#include "game/achievements/AchievementRules.h"
#include "game/data/AchievementItem.h"
#include "game/data/AchievementRows.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/data/UserData.h"

// ListAllAchievements lists these achievements for every player, and all others only for players
// who have them.
static bool IsAchievementListedBeforeEarned(int id) { return id >= 100 && id <= 999; }
static bool IsFestivalAchievement(int id) { return id >= 90 && id <= 99; }

static const AchievementItem* FindAchievement(const std::vector<AchievementItem>& held, int id) {
    const auto found = std::ranges::find(held, id, &AchievementItem::id);
    return found == held.end() ? nullptr : &*found;
}

std::vector<AchievementItem> ListAllAchievements(const Tables& tables,
                                                 const std::vector<AchievementItem>& held) {
    std::vector<AchievementItem> all;
    for (const bool areForEverybody : {false, true})
        for (const AchievementMeta& row : tables.GetAllAchievements()) {
            if (IsAchievementListedBeforeEarned(row.id) != areForEverybody) continue;
            if (const AchievementItem* item = FindAchievement(held, row.id))
                all.push_back(*item);
            else if (areForEverybody)
                all.push_back(ToAchievementItem(row));
        }
    std::ranges::stable_sort(all, {}, &AchievementItem::priority);
    return all;
}

std::vector<AchievementItem> GetRecentAchievements(const std::vector<AchievementItem>& held) {
    std::vector<AchievementItem> recent = held;
    std::ranges::stable_sort(recent, std::greater{}, &AchievementItem::createTime);
    return recent;
}

int AchievementService::GetUnReadCount() const {
    return data.me ? int(data.me->achievementItems.Get().size()) - readAchievementCount.Get() : 0;
}

NewAchievementDetector::NewAchievementDetector(Object& object)
    : Component(object), data(app.Get<Data>()), tables(app.Get<Tables>()) {}

void NewAchievementDetector::Start() {
    data.me->medal.Watch(*this, [this](int) { ScheduleAchievementCheck(); });
    data.me->itemLook.Watch(*this, [this](const auto&) { ScheduleAchievementCheck(); });
    app.Get<Data>().account.Watch(*this, &StructMe::promotionActivity,
                                  [this](const PromotionActivity&) { ScheduleAchievementCheck(); });
}

void NewAchievementDetector::ScheduleAchievementCheck() {
    if (!nextAchievementCheckAt) nextAchievementCheckAt = app.loop.clock.time + 0.1;
}

void NewAchievementDetector::Update() {
    if (!nextAchievementCheckAt || app.loop.clock.time < *nextAchievementCheckAt || !data.me)
        return;
    nextAchievementCheckAt.reset();
    for (const AchievementMeta& row : tables.GetAllAchievements())
        if (!FindAchievement(data.me->achievementItems.Get(), row.id) &&
            IsAchievementEarned(row.id) && reportedAchievementIds.insert(row.id).second)
            achievementEarned.Emit(row.id);
}

bool NewAchievementDetector::IsAchievementEarned(int id) const {
    // Players get the achievement of a festival by claiming it. The game server then only stores
    // that it was claimed, and adds the achievement when the client reports it as earned.
    if (IsFestivalAchievement(id))
        return std::ranges::any_of(data.account.Get().promotionActivity.promotions,
                                   [id](const PromotionItem& item) {
                                       return item.hasPurchased && item.achievement == id;
                                   });
    return HasEarnedAchievement(tables, id, data.me->medal.Get(), data.account.Get().item);
}
