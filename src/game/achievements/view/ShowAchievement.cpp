#include "game/achievements/view/ShowAchievement.h"

#include "game/data/AchievementItem.h"
#include "game/data/GameDay.h"
#include "game/data/StructUser.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/Notification.h"

Alert& ShowAchievement(App& app, const AchievementItem& item) {
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringTitle = item.name;
    alert.stringContent = item.description + "\n";
    if (item.id == exclusiveAchievementId) alert.stringContent += "以铭记其对澄屿的卓越贡献\n";
    alert.stringContent += "获得时间：" + TimestampToDate(item.createTime);
    alert.stringImage = item.image;
    alert.stringButton = "确定";
    alert.showCloseButton = true;
    return alert;
}

void ShowAchievementNotification(App& app, const AchievementItem& item) {
    auto& banner = Open<Notification>(app, "Notification");
    banner.Image = item.image;
    banner.Title = "已获得成就";
    banner.Description = item.name;
    banner.ButtonText = "查看";
    banner.ButtonAction = [&app, item] { ShowAchievement(app, item); };
}
