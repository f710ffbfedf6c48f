#pragma once
#include <optional>
#include <set>

#include "engine/core/App.h"

struct AchievementItem;
class Data;
class Tables;

// The two lists on the screen of achievements. ListAllAchievements also contains those that the
// player can still earn. Achievements of festivals and seasons, and the exclusive one, are only
// included if the player has them. GetRecentAchievements starts with the newest.
std::vector<AchievementItem> ListAllAchievements(const Tables& tables,
                                                 const std::vector<AchievementItem>& held);
std::vector<AchievementItem> GetRecentAchievements(const std::vector<AchievementItem>& held);

// Counts the achievements that the signed-in player has not seen yet. A service of the app.
class AchievementService : public WeakRefTarget {
public:
    explicit AchievementService(const Data& data) : data(data) {}

    // Below 0 if the player had more achievements when they last looked at them than they have now.
    int GetUnReadCount() const;
    void MarkAllRead() { readAchievementCount.Set(readAchievementCount.Get() + GetUnReadCount()); }

    Property<int> readAchievementCount;

private:
    const Data& data;
};

// Detects achievements that the signed-in player has earned but does not have yet. Those of seasons
// are not included: the game server adds them itself.
class NewAchievementDetector : public Component {
public:
    explicit NewAchievementDetector(Object& object);
    void Start() override;
    void Update() override;

    Event<int> achievementEarned;

private:
    void ScheduleAchievementCheck();
    bool IsAchievementEarned(int id) const;

    const Data& data;
    const Tables& tables;
    std::optional<double> nextAchievementCheckAt;  // empty if nothing has changed
    std::set<int> reportedAchievementIds;
};
