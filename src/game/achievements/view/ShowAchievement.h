#pragma once

class Alert;
class App;
struct AchievementItem;
Alert& ShowAchievement(App& app, const AchievementItem& item);  // all about it
void ShowAchievementNotification(App& app, const AchievementItem& item);
