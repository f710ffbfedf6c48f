#pragma once
#include "game/account/Api.h"
#include "game/account/Reloader.h"
#include "game/account/requests/GuildRequests.h"

class Data;
struct GuildApplyDetail;
struct GuildDetail;

// Loads the signed-in player's guild, counts what is new there, and sends guild requests. Shows a
// toast for most changes that fail. A service of the app.
class GuildService : public WeakRefTarget {
public:
    explicit GuildService(App& app);

    int MyGuildId() const;  // 0 without a guild
    Property<int> newApplyCount;
    // Fights against the guild's defenders since the player last opened the guild war. One attack
    // can consist of several fights.
    Property<int> unreadAttackCount;

    // Loads `myGuild` of the account; with `slimMode`, without the members. Also notices if the
    // player is no longer a member. Returns false if the server does not respond.
    Task<bool> RefreshMyGuildAsync(bool slimMode = false);
    void ReloadUnreadCounts();

    // Counts new applications, new fights against the guild's defenders, and rewards and daily
    // gifts to claim.
    int CountGuildNews(std::int64_t now) const;
    int CountClaimableGifts(std::int64_t now) const;  // counts only the daily gifts

    // What the player has entered so far to create a guild.
    struct GuildDraft {
        std::string name, announce;
        Property<std::string> avatar;
    };
    GuildDraft guildDraft;
    void ClearGuildDraft();

    // Apply to a guild by its id, at most 50 times a day, or by the id that players see (niceId).
    // GSubjects::guildApplyAddSubject reports the status of the application.
    Task<> GuildApplyCreateByIdAsync(int guildId);
    Task<> GuildApplyDirectlyByNiceId(int niceId);

    Task<bool> GuildExitAsync(int guildId);
    Task<bool> GuildDisbandAsync(int guildId);

    // The texts and the picture that the guild's leader can change. GuildUpdateAsync shows the new
    // value at once, and the old one again if the request fails.
    enum class Field { Name = 1, Announce = 2, Avatar = 4 };
    Task<> GuildUpdateAsync(Field field, std::string text);
    Task<bool> GuildKickMemberAsync(int guildId, int memberId);
    Task<bool> GuildLeaderTransfer(int userId);
    // Accepts an application to join the guild, and returns the application's new status.
    Task<GuildApplyStatus> GuildApplyApproveAsync(GuildApplyDetail apply);
    void MarkAppliesRead(int newestId);

private:
    Task<bool> LoadMyGuild(bool slimMode);
    const std::optional<GuildDetail>& GetMyGuild() const;
    void ClearMyGuild();
    Task<RequestStatus> FetchUnreadCounts();
    void Reset();
    bool HasApplyLimit() const;  // whether the player has reached today's limit
    void IncreaseApplyCount() const;
    void EmitApplyStatus(int guildId, GuildApplyStatus status) const;
    void ShowApplyError(const std::string& refusal);
    Task<bool> LeaveGuild(Task<Response<GuildResponse>> request, const char* successText);
    Task<bool> KickMember(int guildId, int memberId);
    Task<bool> TransferLeadership(int userId);
    Task<> ReportLateTransfer(int userId);
    bool IsMyGuildLedBy(int userId) const;
    Task<GuildApplyStatus> ApproveApplication(GuildApplyDetail apply);

    App& app;
    Data& data;
    // only the response to the newest request is used
    int lastGuildRequestNumber = 0, lastCompletedGuildRequestNumber = 0;
    bool hasLatestResponse = false;
    Reloader unreadReloader{app, [this] { return FetchUnreadCounts(); }};
};
