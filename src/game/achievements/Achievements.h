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
class AchievementService : public Tracked {
public:
    explicit AchievementService(const Data& data) : data(data) {}

    int GetUnReadCount() const;  // less than 0 when more were seen than are held
    void ReadAll() { hasReadCount.Set(hasReadCount.Get() + GetUnReadCount()); }

    Property<int> hasReadCount;

private:
    const Data& data;
};

// Finds out what the signed-in player has newly earned, and tells each achievement once. It lives
// with the home scene.
class NewAchievements : public Component {
public:
    explicit NewAchievements(Object& object);
    void Start() override;
    void Update() override;

    Event<int> met;

private:
    void LookSoon();
    bool IsMet(int id) const;

    const Data& data;
    const Tables& tables;
    std::optional<double> lookAt;  // what comes at once is looked at once
    std::set<int> told;
};
