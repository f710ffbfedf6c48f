#pragma once

class Alert;
class App;
struct AchievementItem;
Alert& ShowAchievement(App& app, const AchievementItem& item);  // opens an alert with all details
void ShowAchievementNotification(App& app, const AchievementItem& item);
