#pragma once
#include <memory>
#include <vector>

#include "game/data/StructUser.h"

class App;
class Tables;

// What a player has achieved. The signed-in player wears one of theirs here, for others to see.
void OpenAchievements(App& app, std::shared_ptr<StructUser> user, bool isMine);

// Of those that anybody can earn, as "3/36".
std::string FormatAchievementCount(const Tables& tables, const std::vector<AchievementItem>& held);
