#include "game/home/view/ProfileBadgeUpdater.h"

#include "game/account/Account.h"
#include "game/achievements/Achievements.h"
#include "game/achievements/view/ShowAchievement.h"
#include "game/chat/ImClient.h"
#include "game/data/AchievementItem.h"
#include "game/data/Data.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/LevelGates.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/equipment/EquipmentChanges.h"
#include "game/ranks/PvpService.h"

ProfileBadgeUpdater::ProfileBadgeUpdater(Object& object, Badge& badge)
    : Component(object), badge(badge) {}

void ProfileBadgeUpdater::Start() {
    auto& achievements = app.Get<AchievementService>();
    auto& pvpService = app.Get<PvpService>();
    const auto& prefs = app.Get<GPlayerPrefs>();
    achievements.readAchievementCount.Set(prefs.seenAchievementCount.Get());
    pvpService.rxPvpRecordsUnreadCount.Set(prefs.unreadPvpRecordCount.Get());
    achievements.readAchievementCount.Watch(*this, [this, &prefs](int number) {
        prefs.seenAchievementCount.Set(number);
        UpdateBadge();
    });
    pvpService.rxPvpRecordsUnreadCount.Watch(*this, [this, &prefs](int number) {
        prefs.unreadPvpRecordCount.Set(number);
        UpdateBadge();
    });
    app.Get<Data>().me->achievementItems.Watch(*this, [this](const auto&) { UpdateBadge(); });
    pvpService.RefreshPvpRecordsUnreadCountAsync();
    app.Get<ImClient>().noticeReceived.Listen(*this, [&pvpService](const Notice& notice) {
        if (notice.key == NoticeKey::accountChanged) pvpService.RefreshPvpRecordsUnreadCountAsync();
    });
    object.Add<NewAchievementDetector>().achievementEarned.Listen(
        *this, [this](int id) { app.loop.Run(*this, NewAchievement(id)); });
}

void ProfileBadgeUpdater::UpdateBadge() {
    // Below a certain player level, the profile does not list the fights against the boss that
    // copies the player, so new ones are not counted.
    const bool hasBoss = GetPvpModeEnable(app.Get<Tables>(), app.Get<Data>().me->medal.Get());
    badge.Set(std::max(app.Get<AchievementService>().GetUnReadCount(), 0) +
              (hasBoss ? app.Get<PvpService>().rxPvpRecordsUnreadCount.Get() : 0));
}

Task<> ProfileBadgeUpdater::NewAchievement(int id) {
    const Data& data = app.Get<Data>();
    const Response<> response =
        co_await app.Get<Account>().ExecuteInBackground(VerifyAchievementRequest{id});
    if (!response || !data.me)
        co_return app.log.LogWarning("新达成成就失败：" + std::to_string(id));
    co_await Seconds(app.loop, 0.3);
    // Waits while a chest is being opened, or while an alert or a banner is shown.
    co_await Until(app.loop, [&canvas = app.Get<UiKit>().GetCanvas()->object] {
        return !canvas.Child("Gacha") && !canvas.Child("Notification") && !canvas.Child("Alert");
    });
    for (const AchievementItem& item : data.me->achievementItems.Get())
        if (item.id == id) ShowAchievementNotification(app, item);
}
