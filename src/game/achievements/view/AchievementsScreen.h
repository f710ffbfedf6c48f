#pragma once
#include <memory>
#include <vector>

struct AchievementItem;
class App;
struct StructUser;
class Tables;

// Opens the screen with a player's achievements. If `isOwnProfile` is true, players can choose
// there which achievement they wear.
void OpenAchievements(App& app, std::shared_ptr<StructUser> user, bool isOwnProfile);

// Returns the player's number of achievements and the total, such as "3/27". Both only include
// achievements that every player can earn.
std::string FormatAchievementCount(const Tables& tables, const std::vector<AchievementItem>& held);
