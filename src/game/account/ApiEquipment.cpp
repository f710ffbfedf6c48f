/*
 * Changes what the player wears, along with gems, medals, battle scores and other progress. Equip,
 * Unload and UseItemScheme return nothing and pass their requests to GoInTurn, while most others
 * return a task whose outcome the caller handles. Requests that concern the current loadout read
 * its number from data.itemScheme when the method is called.
 */
#include "game/account/Api.h"
#include "game/account/requests/EquipmentRequests.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/AppVersion.h"

static constexpr auto notWorn = "装备失败，网络连接坏了……";

void Api::Equip(int itemEquip, ItemType type) {
    // Built now rather than inside the lambda, which fixes the loadout. If the player equips an
    // item in loadout 1 and switches to 2 before this request's turn, it still says 1.
    const EquipRequest ask{
        .itemEquip = itemEquip, .type = std::int32_t(type), .scheme = data.itemScheme.Get().scheme};
    // GoInTurn gets a function, not a running task, so nothing is posted until it calls that
    // function. The lambda holds its own copy of the request because this method has returned by
    // then.
    GoInTurn([=, this] { return OrToast(PostAsync(ask), notWorn); });
}

void Api::Unload(ItemType type) {
    const UnloadRequest ask{.position = std::int32_t(type), .scheme = data.itemScheme.Get().scheme};
    GoInTurn([=, this] { return OrToast(PostAsync(ask), notWorn); });
}

void Api::UseItemScheme(int scheme, ItemSchemeType schemeType) {
    // The loadout comes from the caller, and data.itemScheme is not changed here. Until something
    // else updates it, Equip and Unload go on naming the old one.
    const UseItemSchemeRequest ask{scheme, std::int32_t(schemeType)};
    GoInTurn([=, this] { return OrToast(PostAsync(ask), "使用装备方案失败，网络连接坏了……"); });
}

Task<Outcome<>> Api::GemSlotsUnlock(int lookId, ItemType lookType) {
    return Ask<GemSlotsUnlockRequest>(lookId, std::int32_t(lookType));
}

Task<Outcome<>> Api::AttachGem(int lookId, ItemType lookType, int gemId) {
    // Shares its request type with ReplaceGem, which also fills in the last two fields, the
    // position and the old gem.
    return Ask<AttachOrReplaceGemRequest>(lookId, std::int32_t(lookType), gemId,
                                          data.itemScheme.Get().scheme);
}

Task<Outcome<>> Api::ReplaceGem(int lookId, ItemType lookType, int gemId, int position,
                                int oldGemId) {
    return Ask<AttachOrReplaceGemRequest>(lookId, std::int32_t(lookType), gemId,
                                          data.itemScheme.Get().scheme, position, oldGemId);
}

Task<Outcome<>> Api::UnInlayGem(int lookId, ItemType lookType, int gemId, int position) {
    // Here the position comes before the loadout, the reverse of ReplaceGem. Both are integers, so
    // the compiler would not notice a swap.
    return Ask<UnInlayGemRequest>(lookId, std::int32_t(lookType), gemId, position,
                                  data.itemScheme.Get().scheme);
}

Task<Outcome<>> Api::VerifyAchievement(int achievementId) {
    return Ask<VerifyAchievementRequest>(achievementId);
}

Task<Outcome<>> Api::WearAchievement(int achievementId) {
    return Ask<WearAchievementRequest>(achievementId);
}

Task<Outcome<>> Api::UpdateBattleScore(int scoreA, int scoreB, int scoreC, int scoreD) {
    return Ask<UpdateBattleScoreRequest>(scoreA, scoreB, scoreC, scoreD, GetVersion());
}

static Task<> RememberMedals(Data& data, Task<Outcome<>> asked) {
    // Taken before the wait, so that it names the player who asked. Being weak, it does not keep
    // that user alive after a sign-out.
    const std::weak_ptr<StructUser> player = data.me;
    const Outcome<> told = co_await asked;
    // If the request failed or somebody else is signed in by now, medalLast stays as it is.
    if (told && data.IsSignedIn(player)) data.me->medalLast = data.me->medal.Get();
}

void Api::SetMedal() { app.loop.Run(*this, RememberMedals(data, Ask<SetMedalRequest>())); }

Task<Outcome<>> Api::SetLevel(int level) {
    return OrToast(Ask<SetLevelRequest>(level), "设置等级失败……");
}

Task<Outcome<PvpRecordData>> Api::GetPvpRecordsLatest10() {
    return Ask<GetPvpRecordsLatest10Request>();
}

Task<int> Api::GetPvpRecordsUnreadCount() {
    const Outcome<PvpRecordUnreadData> unread = co_await Ask<GetPvpRecordsUnreadCountRequest>();
    // Only the count is passed on, so the caller is not told whether the request failed.
    co_return unread.data.count;
}

Task<Outcome<>> Api::UpdateEnhanceTreasures(std::vector<TreasureItem> treasures) {
    return Ask<UpdateEnhanceTreasuresRequest>(treasures);
}
