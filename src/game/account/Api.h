#pragma once
// The way to the game server: an operation for each of its paths.
//
//     const Outcome<StoreDex> drawn = co_await api.Buy(type, index, false);
//     if (!drawn) co_return ToastPlayer(app, WordsFor(drawn.message));
//     for (const ItemRaw& item : drawn.data.item) ...
//
// Every request goes on to its end, though whoever awaits it may be gone by then: the server may
// have done what it asks. Callers tell the player of a failure, save where it says "toasts" below.
#include "engine/records/Form.h"
#include "engine/web/Web.h"
#include "game/account/PlayerScreen.h"
#include "game/account/requests/Answer.h"
#include "game/data/Data.h"

struct AlipayData;
struct DouyinPrepayRet;
struct FriendData;
struct FriendsListData;
struct GemsData;
struct GuildAppliesResponse;
struct GuildApplyResponse;
struct GuildDetail;
struct GuildPkBattle;
struct GuildPkDefenceResponse;
struct GuildPkReport;
struct GuildPkSeason;
struct GuildResponse;
struct Guilds4PkResponse;
struct GuildsResponse;
struct ImageData;
struct InviteAcceptModel;
struct InviteCreateModel;
struct JSReceiptClass;
struct LoginData;
struct MiniPrepayClass;
struct MoonData;
struct pantheonsData;
struct PromotionItemRewardResponse;
struct PvpRecordData;
struct SeasonalRank;
struct SeasonalRankAll;
struct SeasonalRankBossRsp;
struct SeasonalRankEnemyRsp;
struct SeasonalRankResultRsp;
struct SevenDaysGiftMoon;
struct SevenDaysGiftStar;
struct StoreDex;
struct TaskData;
struct TreasureListData;
struct UserData;
struct Users;
struct WechatPayData;

enum class Ending {
    Answered,
    Refused,    // by the server, with its message
    NoAnswer,   // nobody there, too late, or cut off on the way
    Malformed,  // not what a game server says
};

template <class T = Nothing>
struct [[nodiscard]] Outcome {
    Ending ending = Ending::NoAnswer;
    std::int32_t code = 0;  // the server's; 200 is success
    std::string message;    // a text or the key of a refusal; empty unless the server spoke
    T data{};               // what the answer lacks has its default

    explicit operator bool() const { return ending == Ending::Answered; }
};

enum class LoginType { WECHAT, QQ, APPLE, DOUYIN };
enum class UserList { Friends, MeLike, LikeMe };
enum class FriendsVsType { FriendsAndInvite, Friends, LikeMe, MeLike, Invite };
enum class Sender { Player, Nobody };  // whether the player's token goes with a request

class Api : public Tracked {
public:
    // The app must have Data, Settings, Storage, Tables, Web and WorldTime.
    Api(App& app, std::string host);

    const std::string host;
    double secondsAllowed = 10;  // for an answer

    // Asks whatever names a path, its form and its data. The request must have a name: g++ 12
    // destroys it twice when it is made beside co_await.
    template <class Request>
    Task<Outcome<typename Request::Data>> PostAsync(const Request& request,
                                                    Sender sender = Sender::Player);
    template <class Request>
    void PostAsync(const Request&&, Sender = Sender::Player) = delete;

    // Signing in. Callers store the token, which all other requests then send.
    Task<Outcome<LoginData>> Login(LoginType type, std::string openId, std::string token);
    Task<Outcome<UserData>> LoginWechatMini(std::string code);
    Task<Outcome<UserData>> LoginDouyinMini(std::string code);

    // The own account. InfoMe fills the app's Data; only a token that the server refuses logs out.
    Task<Outcome<>> InfoMe();  // toasts
    void Logout();             // forgets the player on this peer
    Event<> loggingOut;        // the game server still knows the player
    Event<> loggedOut;
    Task<std::shared_ptr<StructUser>> Info(int userId, ItemSchemeType schemeType);  // toasts
    Task<Outcome<>> InfoMeUpdate(std::string key, std::string value);               // toasts
    Task<Outcome<BasicClass>> OnboardingUpdate(int position);
    Task<Outcome<>> WelcomeRealName(std::string realname, std::string id);
    Task<Outcome<>> WelcomeName(std::string name);
    Task<Outcome<>> WelcomeAvatar(StructAvatar avatar);
    Task<Outcome<>> WelcomeImage();
    Task<Outcome<>> SetOnlineVisible(bool visible);     // toasts
    Task<Outcome<>> SafeCheck(std::string content);     // toasts
    Task<Outcome<>> UpdateAvatar(StructAvatar avatar);  // toasts
    Task<Outcome<ImageData>> ImageUpload(std::string fileName, int position);
    Task<Outcome<ImageData>> DeleteImage(std::string fileName);  // toasts
    Task<Outcome<>> DeleteAccount();                             // toasts
    void SetPushClientId(std::string clientId);
    void LogServer(std::string content);

    // Other players.
    Task<Outcome<>> Like(int userId);                              // toasts
    Task<Outcome<>> BeFriend(int userId, std::string encodedUid);  // toasts
    Task<Outcome<>> Dislike(int userId);                           // toasts
    Task<Outcome<>> StarFriend(int userId, bool starred);
    Task<Outcome<BasicClass>> LikeMeTime();
    Task<Outcome<FriendsListData>> GetUserListAsync(UserList list, int offset);
    Task<std::vector<FriendData>> GetUserListAsync(FriendsVsType type, int offset);
    Task<Outcome<Users>> SearchUserAsync(std::string keyword, int page);
    Task<Outcome<pantheonsData>> Rank(int page, bool isCity);       // toasts
    Task<Outcome<pantheonsData>> RankEquip(int page, bool isCity);  // toasts
    void Report(int userIdReport, std::string content, int type);
    void Push(int toUserId);
    void PushToGuild(int guildId);
    Task<Outcome<>> DiffuseInput(int fromUserId);
    Task<Outcome<>> DiffuseHistory();
    Task<Outcome<BasicClass>> SetActivity();
    Task<Outcome<BasicClass>> Download();
    Task<Outcome<BasicClass>> QQGroupURL();
    Task<Outcome<BasicClass>> QQGroupNumber();
    Task<Outcome<BasicClass>> DouyinGroup();
    void DouyinActive(std::string account, std::string ad, std::string clueToken);
    void ReferenceActive(std::string reference);
    Task<Outcome<>> CheckMessage(int toUserId, std::string content);
    Task<Outcome<>> CheckGroupMessage(std::string groupId, std::string content);
    void GroupJoinSendMessage(int userIdJoined);

    // Teams of two. The partner is a friend, in their first loadout.
    void InviteClear();
    Task<Outcome<InviteCreateModel>> InviteCreate(bool fromDouyinMini);  // toasts
    Task<Outcome<>> InviteReady(bool isP1, std::string idInvite);
    Task<Outcome<std::shared_ptr<StructUser>>> InviteAccept(std::string toUserId,
                                                            std::string idInvite);    // toasts
    Task<Outcome<std::shared_ptr<StructUser>>> InviteApproved(std::string idInvite);  // toasts
    void InviteQuit(bool isP1, std::string idInvite);

    // The store and rewards. Account works out what they change.
    Task<Outcome<StoreDex>> Buy(int type, int index, bool allOpen);
    Task<Outcome<StoreDex>> GachaMoonChest(bool isOneTime);
    Task<Outcome<StructUserRaw>> BuyStar(int type);  // toasts
    Task<Outcome<>> BuyPromo(int index);
    Task<Outcome<StoreDex>> Gift(int index);
    Task<Outcome<BasicClass>> RechargeReceive(int itemId, ItemType itemType);
    Task<Outcome<BasicClass>> LevelRewardReceive(int itemId, ItemType itemType, int level);
    Task<Outcome<BasicClass>> GetLevelMoonReward(int level, int type);
    Task<Outcome<PromotionItemRewardResponse>> PickupPromotionItem(int activityId, int itemId);
    Task<Outcome<SevenDaysGiftMoon>> ClaimMoonGiftOfSeven();
    Task<Outcome<SevenDaysGiftStar>> ClaimStarGiftOfSeven();
    Task<Outcome<GemsData>> BuyGemCase(int index, bool allOpen);
    Task<Outcome<TaskData>> RewardLimit();
    Task<Outcome<>> UpdateWishSuitIdAsync(int suitId);

    // Payments: an order is opened, paid at its platform, and then confirmed here.
    Task<Outcome<WechatPayData>> WechatPrepay(int index);
    Task<Outcome<MoonData>> WechatCheckPay(std::string outTradeNo);
    Task<Outcome<AlipayData>> AlipayPrepay(int index);
    Task<Outcome<MoonData>> AlipayCheckPay(std::string outTradeNo);
    Task<Outcome<MoonData>> AppleCheckPay(std::string receipt);
    Task<Outcome<WechatPayData>> WechatCardPrepay();
    Task<Outcome<BasicClass>> WechatCardCheckPay(std::string outTradeNo);
    Task<Outcome<AlipayData>> AlipayCardPrepay();
    Task<Outcome<BasicClass>> AlipayCardCheckPay(std::string outTradeNo);
    Task<Outcome<BasicClass>> AppleCardCheckPay(std::string receipt);
    Task<Outcome<>> PackIsNotExisted(int packId, int guildId);  // toasts
    Task<Outcome<WechatPayData>> WechatPackPrepay(int packId);
    Task<Outcome<BasicClass>> WechatPackCheckPay(std::string outTradeNo);
    Task<Outcome<AlipayData>> AlipayPackPrepay(int packId);
    Task<Outcome<BasicClass>> AlipayPackCheckPay(std::string outTradeNo);
    Task<Outcome<BasicClass>> ApplePackCheckPay(std::string receipt);
    Task<Outcome<MiniPrepayClass>> MiniPrePay(std::string code, std::string signData,
                                              std::string outTradeNo, int index, int type);
    Task<Outcome<>> MiniPrePayDouyin(std::string outTradeNo, int index, int type);
    Task<Outcome<BasicClass>> CheckPaymentMini(std::string sessionKey, std::string outTradeNo);
    Task<Outcome<BasicClass>> CheckPaymentMiniDouyin(std::string outTradeNo);
    Task<Outcome<JSReceiptClass>> GetJSReceipt();
    Task<Outcome<DouyinPrepayRet>> DouyinPrepay(int index, std::string risk);
    Task<Outcome<MoonData>> DouyinCheckPay(std::string orderId);

    // Equipment, gems and achievements. A slot has the number of the type that it holds.
    bool HasToldAll() const { return turns.empty(); }           // of the next three
    void Equip(int itemEquip, ItemType type);                   // toasts
    void Unload(ItemType type);                                 // toasts
    void UseItemScheme(int scheme, ItemSchemeType schemeType);  // toasts
    Task<Outcome<>> GemSlotsUnlock(int lookId, ItemType lookType);
    Task<Outcome<>> AttachGem(int lookId, ItemType lookType, int gemId);
    Task<Outcome<>> ReplaceGem(int lookId, ItemType lookType, int gemId, int position,
                               int oldGemId);
    Task<Outcome<>> UnInlayGem(int lookId, ItemType lookType, int gemId, int position);
    Task<Outcome<>> VerifyAchievement(int achievementId);
    Task<Outcome<>> WearAchievement(int achievementId);
    Task<Outcome<>> UpdateBattleScore(int scoreA, int scoreB, int scoreC, int scoreD);
    void SetMedal();                      // the player has seen the level that their medals make
    Task<Outcome<>> SetLevel(int level);  // for developers; toasts

    // Fights against players' recorded bosses. A failure is no count.
    Task<Outcome<PvpRecordData>> GetPvpRecordsLatest10();
    Task<int> GetPvpRecordsUnreadCount();
    Task<Outcome<>> UpdateEnhanceTreasures(std::vector<TreasureItem> treasures);

    // Guilds.
    Task<Outcome<GuildResponse>> GuildCreateAsync(std::string name, std::string announce,
                                                  std::string avatar);
    Task<Outcome<GuildResponse>> GuildExitAsync(int guildId);
    Task<Outcome<GuildResponse>> GuildKickMemberAsync(int guildId, int memberId);
    Task<Outcome<GuildDetail>> GuildDetailGetAsync(int guildId, bool slimMode);
    Task<Outcome<GuildResponse>> GuildDisbandAsync(int guildId);
    Task<Outcome<GuildsResponse>> GuildsListGetAsync(int page);
    Task<Outcome<GuildApplyResponse>> GuildApplyCreateAsync(int guildId, bool isNiceId);
    Task<Outcome<GuildResponse>> GuildUpdateAsync(int guildId, std::string name,
                                                  std::string announce, std::string avatar,
                                                  int flag);
    Task<Outcome<GuildAppliesResponse>> GuildApplyListAsync(int guildId, int lastApplyId);
    Task<Outcome<GuildApplyResponse>> GuildApplyApproveAsync(int applyId);
    Task<Outcome<int>> GuildApplyUnreadCountAsync(int lastApplyId);
    Task<Outcome<StoreDex>> GuildDailyGiftClaimAsync(int guildId, int index);  // 0: the paid one
    Task<Outcome<int>> GuildRewardProgressClaimAsync(int guildId);
    Task<Outcome<>> SetGuildMute(bool willMute);
    Task<Outcome<>> GuildLeaderTransfer(int toUserId);

    // Guild war.
    Task<Outcome<GuildPkSeason>> GuildPkSeasonInfoGetAsync();
    Task<Outcome<Guilds4PkResponse>> Guilds4PkListGetAsync(int lastRank);
    Task<Outcome<GuildPkDefenceResponse>> GuildPkDefenceGetAsync();
    Task<Outcome<GuildPkReport>> GuildPkReportGetAsync(int offset);
    Task<Outcome<>> GuildPkDefenceSetAsync(std::vector<std::int32_t> memberIds);
    Task<Outcome<GuildPkBattle>> GuildPkBattleStartAsync();
    Task<Outcome<>> GuildPkBattleResultAsync(int attackScore, int defenseScore, std::string token,
                                             std::string attribute, std::string treasure,
                                             std::string time, std::string boss, std::string buff,
                                             std::string defenseScoreDetail);
    Task<Outcome<int>> GuildPkUnreadAsync();
    Task<Outcome<TreasureListData>> GetGuildWarTreasure();
    Task<Outcome<>> UpdateGuildWarTreasure(std::vector<std::int32_t> treasureIds);

    // The ranked season.
    Task<Outcome<SeasonalRank>> LoadMySeasonalRank();
    Task<Outcome<SeasonalRankAll>> LoadAllSeasonalRank(int offset);
    Task<Outcome<SeasonalRankEnemyRsp>> LoadSeasonalRanksMatched();
    Task<Outcome<SeasonalRankBossRsp>> StartSeasonalRankMatch(int enemyId, int revengeRecordId);
    Task<Outcome<SeasonalRankResultRsp>> ResultSeasonalRankBattle(
        int enemy, bool hasWon, std::string token, std::string attribute, std::string treasure,
        std::string time, std::string boss);
    Task<int> GetSeasonalRankTaskReward();  // -1 on failure
    Task<Outcome<BasicClass>> GetSeasonalRankMoonReward(int battle, int type);
    Task<Outcome<BasicClass>> SeasonalRankRewardReceive(int itemId, ItemType itemType, int battle);

private:
    struct Received {
        Ending ending = Ending::NoAnswer;
        std::int32_t code = 0;
        std::string message, body;
    };

    template <class T>
    struct Content {
        T data{};
        RECORD(Content, data)
    };

    Task<Received> Post(std::string_view path, std::string form, Sender sender);
    Task<Received> Send(std::string path, std::string form, Sender sender);
    static bool ReadData(const std::string& body, const records::Type& type, void* content);
    template <class T>
    static Task<Outcome<T>> Read(Task<Received> asked);

    // The request made of these fields, in their order.
    template <class Request, class... Fields>
    auto Ask(Fields... fields) {
        const Request request{std::move(fields)...};
        return PostAsync(request);
    }

    // Shows the text when the work fails, whoever is still there to hear of it.
    template <class T>
    Task<Outcome<T>> OrToast(Task<Outcome<T>> asked, std::string text) {
        return Entrust(app.loop, *this, ToastFailure(app, std::move(asked), std::move(text)));
    }
    template <class T>
    static Task<Outcome<T>> ToastFailure(App& app, Task<Outcome<T>> asked, std::string text) {
        Outcome<T> outcome = co_await asked;
        if (!outcome) ToastPlayer(app, text);
        co_return outcome;
    }

    // For what nobody waits for.
    template <class T>
    void Go(Task<Outcome<T>> asked) {
        app.loop.Run(*this, [](Task<Outcome<T>> asked) -> Task<> {
            (void)co_await asked;
        }(std::move(asked)));
    }

    static Task<Outcome<int>> Number(Task<Outcome<BasicClass>> asked);  // 0 for other texts
    // For changes of which the last must also be the last to arrive: each waits for the one before.
    void GoInTurn(std::function<Task<Outcome<>>()> ask);
    Task<> TakeTurns();
    void ForgetTurns();
    std::list<std::function<Task<Outcome<>>()>> turns;

    Task<Outcome<>> LoadMe();
    Task<Outcome<std::shared_ptr<StructUser>>> Partner(Task<Outcome<InviteAcceptModel>> asked);
    Task<Outcome<std::shared_ptr<StructUser>>> Accept(Task<Outcome<InviteAcceptModel>> asked);
    std::string Sign(std::string_view token, std::string_view state,
                     std::initializer_list<std::int32_t> scores) const;

    App& app;
    Data& data;
};

template <class Request>
Task<Outcome<typename Request::Data>> Api::PostAsync(const Request& request, Sender sender) {
    return Read<typename Request::Data>(Post(Request::path, records::ToForm(request), sender));
}

template <class T>
Task<Outcome<T>> Api::Read(Task<Received> asked) {
    Received answer = co_await asked;
    Outcome<T> outcome{answer.ending, answer.code, std::move(answer.message)};
    if constexpr (!std::is_same_v<T, Nothing>) {
        Content<T> content;
        if (outcome && !ReadData(answer.body, records::typeOf<Content<T>>, &content))
            co_return {Ending::Malformed};
        outcome.data = std::move(content.data);
    }
    co_return outcome;
}
