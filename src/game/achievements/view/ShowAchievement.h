#pragma once

class Alert;
class App;
struct AchievementItem;
Alert& ShowAchievement(App& app, const AchievementItem& item);
void ShowAchievementNotification(App& app, const AchievementItem& item);
