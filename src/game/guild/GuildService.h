#pragma once
#include "engine/core/App.h"
#include "game/data/Guild.h"

class Data;

// The signed-in player's own guild, as all screens share it, and what waits for them there. A
// service of the app.
class GuildService : public Tracked {
public:
    explicit GuildService(App& app);

    Property<std::optional<GuildDetail>> myGuild;  // nothing until it was asked for
    Property<int> newApplyCount;                   // applications that the player has not seen
    Property<int> pkUnreadCount;                   // reports of the guild war

    // A failure leaves what was known.
    Task<> RefreshMyGuildAsync(bool slimMode = false);
    void RefreshUnread();

    // All that can be taken or read now.
    int CountWaiting(std::int64_t now) const;

private:
    Task<> CountApplies();
    Task<> CountReports();
    void Forget();
    int MyGuildId() const;

    App& app;
    Data& data;
    int asked = 0;  // only the last answer counts
};
