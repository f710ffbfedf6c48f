/*
 * Sends the requests for guilds: founding and running them, applications, gifts and the contests
 * between guilds. Most methods turn their arguments into one request and return its task, so the
 * caller has to deal with the outcome; no message for the player is added here, and the shared
 * data is neither read nor changed. Where the caller only needs a number, the reply is reduced to
 * it before it is returned.
 */
#include "game/account/Api.h"
#include "game/account/requests/GuildRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/AppVersion.h"

Task<Outcome<GuildResponse>> Api::GuildCreateAsync(std::string name, std::string announce,
                                                   std::string avatar) {
    // An empty announcement is sent as no value at all, not as empty text. The test runs before
    // the move, so it still sees the caller's text.
    const GuildCreateRequest ask{
        .guildName = std::move(name),
        .guildAnnounce = announce.empty() ? std::nullopt : std::optional(std::move(announce)),
        .guildAvatar = std::move(avatar)};
    return PostAsync(ask);
}

Task<Outcome<GuildResponse>> Api::GuildExitAsync(int guildId) {
    return Ask<GuildExitRequest>(guildId);
}

Task<Outcome<GuildResponse>> Api::GuildKickMemberAsync(int guildId, int memberId) {
    return Ask<GuildKickMemberRequest>(guildId, memberId);
}

Task<Outcome<GuildDetail>> Api::GuildDetailGetAsync(int guildId, bool slimMode) {
    return Ask<GuildDetailGetRequest>(guildId, slimMode);
}

Task<Outcome<GuildResponse>> Api::GuildDisbandAsync(int guildId) {
    return Ask<GuildDisbandRequest>(guildId);
}

Task<Outcome<GuildsResponse>> Api::GuildsListGetAsync(int page) {
    return Ask<GuildsListGetRequest>(page);
}

Task<Outcome<GuildApplyResponse>> Api::GuildApplyCreateAsync(int guildId, bool isNiceId) {
    return Ask<GuildApplyCreateRequest>(guildId, isNiceId);
}

Task<Outcome<GuildResponse>> Api::GuildUpdateAsync(int guildId, std::string name,
                                                   std::string announce, std::string avatar,
                                                   int flag) {
    // Unlike in GuildCreateAsync, an empty announcement is passed on as empty text. All fields go
    // out together, so the caller supplies the unchanged ones as well.
    return Ask<GuildUpdateRequest>(guildId, name, announce, avatar, flag);
}

Task<Outcome<GuildAppliesResponse>> Api::GuildApplyListAsync(int guildId, int lastApplyId) {
    // No place in the list is remembered here; the caller has to pass lastApplyId on each call.
    // The same holds for the page, rank and offset of the other lists.
    return Ask<GuildApplyListRequest>(guildId, lastApplyId);
}

Task<Outcome<GuildApplyResponse>> Api::GuildApplyApproveAsync(int applyId) {
    return Ask<GuildApplyApproveRequest>(applyId);
}

Task<Outcome<int>> Api::GuildApplyUnreadCountAsync(int lastApplyId) {
    // Number turns the task for the whole reply into one for a plain integer, and the result is
    // still an Outcome, so a failure can be told from a count of 0.
    return Number(Ask<GuildApplyUnreadCountRequest>(lastApplyId));
}

Task<Outcome<StoreDex>> Api::GuildDailyGiftClaimAsync(int guildId, int index) {
    // The index only selects the request and is not sent: 0 claims the paid gift, and any other
    // value, such as 1 or 2, the free one.
    if (index == 0) return Ask<GuildGiftPaidRequest>(guildId);
    return Ask<GuildGiftFreeRequest>(guildId);
}

Task<Outcome<int>> Api::GuildRewardProgressClaimAsync(int guildId) {
    return Number(Ask<GuildRewardProgressClaimRequest>(guildId));
}

Task<Outcome<>> Api::SetGuildMute(bool willMute) { return Ask<SetGuildMuteRequest>(willMute); }

Task<Outcome<>> Api::GuildLeaderTransfer(int toUserId) {
    // Only the new leader is named. The guild is not part of the request, and neither is it for
    // SetGuildMute.
    return Ask<GuildLeaderTransferRequest>(toUserId);
}

Task<Outcome<GuildPkSeason>> Api::GuildPkSeasonInfoGetAsync() {
    return Ask<GuildPkSeasonInfoGetRequest>();
}

Task<Outcome<Guilds4PkResponse>> Api::Guilds4PkListGetAsync(int lastRank) {
    return Ask<Guilds4PkListGetRequest>(lastRank);
}

Task<Outcome<GuildPkDefenceResponse>> Api::GuildPkDefenceGetAsync() {
    return Ask<GuildPkDefenceGetRequest>();
}

Task<Outcome<GuildPkReport>> Api::GuildPkReportGetAsync(int offset) {
    return Ask<GuildPkReportGetRequest>(offset);
}

Task<Outcome<>> Api::GuildPkDefenceSetAsync(std::vector<std::int32_t> memberIds) {
    return Ask<GuildPkDefenceSetRequest>(memberIds);
}

Task<Outcome<GuildPkBattle>> Api::GuildPkBattleStartAsync() {
    // The client's version goes along when a battle starts, as it does in UpdateBattleScore.
    return Ask<GuildPkBattleStartRequest>(GetVersion());
}

Task<Outcome<TreasureListData>> Api::GetGuildWarTreasure() {
    return Ask<GetGuildWarTreasureRequest>();
}

Task<Outcome<>> Api::UpdateGuildWarTreasure(std::vector<std::int32_t> treasureIds) {
    return Ask<UpdateGuildWarTreasureRequest>(treasureIds);
}

Task<Outcome<int>> Api::GuildPkUnreadAsync() {
    const Outcome<GuildPkUnreadResponse> unread = co_await Ask<GuildPkUnreadRequest>();
    // Ending, code and message are copied next to the number, because without them a failed
    // request would look like one with nothing unread.
    co_return {unread.ending, unread.code, unread.message, unread.data.content};
}
