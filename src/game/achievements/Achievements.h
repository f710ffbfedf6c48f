#pragma once
#include <optional>
#include <set>

#include "engine/core/App.h"
#include "game/data/Data.h"
#include "game/data/Tables.h"

// The two lists of a player's achievements. The first also has those that anybody can earn, as long
// as they are not earned; festivals and a player's very own show only once they are.
std::vector<AchievementItem> AllAchievements(const Tables& tables,
                                             const std::vector<AchievementItem>& held);
std::vector<AchievementItem> RecentAchievements(const std::vector<AchievementItem>& held);

// Which achievements the signed-in player has seen. A service of the app.
class AchievementService : public WeakRefTarget {
public:
    explicit AchievementService(const Data& data) : data(data) {}

    int GetUnReadCount() const;  // less than 0 when more were seen than are held
    void MarkAllRead() { readCount.Set(readCount.Get() + GetUnReadCount()); }

    Property<int> readCount;

private:
    const Data& data;
};

// Finds out what the signed-in player has newly earned, and tells each achievement once. It lives
// with the home scene.
class AchievementTracker : public Component {
public:
    explicit AchievementTracker(Object& object);
    void Start() override;
    void Update() override;

    Event<int> earned;

private:
    void ScheduleCheck();
    bool IsEarned(int id) const;

    const Data& data;
    const Tables& tables;
    std::optional<double> checkAt;  // what comes at once is looked at once
    std::set<int> reported;
};
