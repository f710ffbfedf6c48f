#pragma once
#include <memory>
#include <vector>

#include "game/data/StructUser.h"

class App;
class Tables;

// Opens the screen with a player's achievements. If `isOwnProfile` is true, players can choose
// there which achievement they wear, so that others see it.
void OpenAchievements(App& app, std::shared_ptr<StructUser> user, bool isOwnProfile);

// Returns how many of the achievements that anybody can earn the player has, such as "3/36".
std::string FormatAchievementCount(const Tables& tables, const std::vector<AchievementItem>& held);
