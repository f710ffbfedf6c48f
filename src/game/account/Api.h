#pragma once
// Sends requests to the game server. Each kind of request has its own type:
//
//     const auto found = co_await app.Get<Api>().Call<SearchUserRequest>(keyword, page);
//     if (!found) co_return;  // found.status and found.message say why
//     for (const InfoSimple& user : found.data.users) ...
//
// A request continues even if the coroutine that awaits it is cancelled, as the game server may
// already have executed it. If a request fails, the caller has to show an error message, unless a
// comment below says that the function shows a toast. Most requests that change the player's own
// account are sent through the class Account.
#include <limits>
#include <list>
#include <map>

#include "engine/records/Form.h"
#include "engine/records/Json.h"
#include "engine/web/Web.h"
#include "game/account/MessageDisplay.h"
#include "game/account/requests/Response.h"

class Data;
struct FriendData;
struct FriendsListData;
struct InviteAcceptModel;
struct InviteCreateModel;
struct LoginData;
struct pantheonsData;
struct ResultStateReq;
struct SeasonalRankResultRsp;
struct StructUser;

enum class RequestStatus {
    Ok,
    AlreadyDone,  // see alreadyDoneCode
    Refused,      // refused by the game server; see Response::message
    // The game server has failed or received too many requests. The same request can be sent again
    // later.
    RetryLater,
    // No connection, a timeout, an incomplete response, or one that is not from a game server. Also
    // used for mutations that were not sent at all.
    NoResponse,
};

template <class T = NoData>
struct [[nodiscard]] Response {
    RequestStatus status = RequestStatus::NoResponse;
    std::int32_t code = 0;  // status code in the game server's response; 0 if there was none
    // If the game server has not accepted the request: the reason, such as "HasBought". Otherwise
    // normally empty.
    std::string message;
    T data{};                     // fields that the response lacks have their default values
    std::int64_t executedAt = 0;  // when the request was executed; Unix seconds by the game server

    explicit operator bool() const { return status == RequestStatus::Ok; }
};
using RefusalTexts = std::map<std::string, std::string>;  // texts for players, by the refusal's key
inline constexpr const char* tooManyRequestsText = "操作太快了，歇一会儿……";

enum class ItemSchemeType;
enum class LoginType;
enum class UserList { Friends, MeLike, LikeMe };  // MeLike: players whom the player likes
// What the popup with friends shows. FriendsAndInvite: friends to invite into a team. Friends:
// friends to chat with. Invite: only how to invite new players to the game.
enum class FriendsVsType { FriendsAndInvite, Friends, LikeMe, MeLike, Invite };
UserList ToUserList(FriendsVsType type);
enum class RequestAuth { Player, Anonymous };  // whether a request contains the player's token

class Api : public WeakRefTarget {
public:
    // The app must have the services Data, Web and WallClock. Anonymous requests with PostAsync
    // need no others; the other functions also use Settings, Storage and Tables.
    Api(App& app, std::string host);

    const std::string host;
    double timeout = 10;  // seconds; see Call
    // As a deadline, this means the default: the request fails after `timeout` seconds.
    static constexpr double defaultDeadline = std::numeric_limits<double>::infinity();

    // Sends a request. Repeats it if no response arrives, if a proxy has responded instead of the
    // game server, or if there were too many requests. Times out at `deadline` (a time of
    // Clock::realTime), or by default after `timeout` seconds. Repetitions have no further effect.
    template <class Request>
    Task<Response<typename Request::Data>> Call(const Request& request,
                                                double deadline = defaultDeadline);
    template <class Request, class... Fields>
    auto Call(Fields... fields) {  // creates a request from its fields and sends it
        const Request request{std::move(fields)...};
        return Call(request);
    }
    RequestId NewRequestId();
    // Like Call, but with a request ID that the caller has created, or `{}` for none. Unlike Call,
    // it can return the status AlreadyDone.
    template <class Request>
    Task<Response<typename Request::Data>> CallWithId(const Request& request, RequestId requestId,
                                                      double deadline = defaultDeadline,
                                                      RequestAuth auth = RequestAuth::Player);
    // Sends a request without retries.
    template <class Request>
    Task<Response<typename Request::Data>> PostAsync(const Request& request,
                                                     RequestAuth auth = RequestAuth::Player);

    // Sends a request whose response does not matter. Repeats it until the game server accepts or
    // refuses it, or the player signs out. Requests with the same path are sent in order. Requests
    // that would be wrong later, such as "this player is busy now", are sent only once.
    template <class Request, class... Fields>
    void SendInBackground(Fields... fields) {
        const Request request{std::move(fields)...};
        app.loop.Run(*this, DeliverInBackground(std::string(Request::path),
                                                EncodeForm(request, NewRequestId())));
    }
    // If the request fails, shows a toast: the text for this refusal in `refusals`, or else `text`.
    // Does so even if the caller no longer exists. An empty text is not shown. Too many requests
    // have a text of their own by default.
    template <class T>
    Task<Response<T>> WithErrorToast(Task<Response<T>> call, std::string text,
                                     RefusalTexts refusals = {}) {
        return RunDetached(
            app.loop, *this,
            ShowFailureToast(app, std::move(call), std::move(text), std::move(refusals)));
    }

    // Signs in. The caller must store the returned token, as later requests send it.
    Task<Response<LoginData>> Login(LoginType type, std::string openId, std::string token);
    // Signs the player out on this device, but does not open the login screen: Logout(App&) does
    // both.
    void Logout();
    // Emitted before the token is deleted, so that listeners can still send requests.
    Event<> loggingOut;
    Event<> loggedOut;

    // Requests about another player. They show a toast if they fail. Instead of Like and Dislike,
    // screens use the functions in Likes.h, which also show the change.
    Task<Response<std::shared_ptr<StructUser>>> Info(int userId, ItemSchemeType schemeType);
    Task<Response<>> Like(int userId);
    // Likes the player whose invitation link this player has opened. `encodedUid` is the code in
    // the link. Not used yet.
    Task<Response<>> BeFriend(int userId, std::string encodedUid);
    Task<Response<>> Dislike(int userId);  // takes a like back, which also ends a friendship

    // Load a page of the friends or of another list of players, without a toast on failure.
    Task<Response<FriendsListData>> GetUserListAsync(UserList list, int offset);
    Task<std::vector<FriendData>> GetUserListAsync(FriendsVsType type, int offset);
    // Load a page of a leaderboard, by medals or by equipment score. With `isCity`, it contains
    // only players from the same province. They show a toast if they fail.
    Task<Response<pantheonsData>> Rank(int page, bool isCity);
    Task<Response<pantheonsData>> RankEquip(int page, bool isCity);

    // Requests for teams of two players. Screens use InviteService instead, which also updates the
    // team. These two show a toast if they fail.
    Task<Response<InviteCreateModel>> InviteCreate(bool fromDouyinMini);
    Task<Response<InviteAcceptModel>> InviteAccept(std::string toUserId, std::string idInvite);
    // Loads the other player in the team, who has accepted this player's invitation. Shows a toast
    // only if the game server refuses.
    Task<Response<InviteAcceptModel>> InviteApproved(std::string idInvite);
    void InviteQuit(bool isP1, std::string idInvite);  // leaves the team

    // Report the result of a battle that the player has fought alone. The reports are signed.
    Task<Response<>> GuildPkBattleResultAsync(int attackScore, int defenseScore, std::string token,
                                              const ResultStateReq& battle, std::string buff,
                                              std::string defenseScoreDetail);
    Task<Response<SeasonalRankResultRsp>> ResultSeasonalRankBattle(int enemy, bool hasWon,
                                                                   std::string token,
                                                                   const ResultStateReq& battle);

private:
    struct RawResponse {
        RequestStatus status = RequestStatus::NoResponse;
        std::int32_t code = 0;
        std::string message;
        std::string body;  // the whole response as JSON
        std::int64_t executedAt = 0;
    };

    template <class T>
    struct ResponseBody {
        T data{};
        RECORD(ResponseBody, data)
    };

    Task<RawResponse> Send(std::string path, std::string form, RequestAuth auth, double maxSeconds);
    void LogConnectionProblem(const std::string& path, const std::string& problem);
    Task<RawResponse> SendWithRetries(std::string path, std::string form, double deadline,
                                      RequestAuth auth);
    Task<> DeliverInBackground(std::string path, std::string form);
    std::string Token() const;  // the signed-in player's token, or empty
    template <class Request>
    static std::string EncodeForm(const Request& request, RequestId requestId) {
        const std::string form = records::ToForm(request);
        if (requestId.deed == 0) return form;
        return form + (form.empty() ? "" : "&") + records::ToForm(requestId);
    }
    template <class T>
    static Task<Response<T>> ParseResponse(Task<RawResponse> call);
    template <class T>
    static Task<Response<T>> TreatAlreadyDoneAsOk(Task<Response<T>> call) {
        Response<T> response = co_await call;
        if (response.status == RequestStatus::AlreadyDone) response.status = RequestStatus::Ok;
        co_return response;
    }

    template <class T>
    static Task<Response<T>> ShowFailureToast(App& app, Task<Response<T>> call, std::string text,
                                              RefusalTexts refusals) {
        refusals.emplace("TooManyRequests", tooManyRequestsText);
        Response<T> response = co_await call;
        const auto refusalText = refusals.find(response.message);
        if (refusalText != refusals.end()) text = refusalText->second;
        if (!response && !text.empty()) ToastPlayer(app, text);
        co_return response;
    }

    std::string SignSoloBattleResult(std::string_view token, std::string_view state,
                                     std::initializer_list<std::int32_t> scores) const;

    App& app;
    Data& data;
    std::int64_t lastRequestId;
    // True until the first response of a game server, or the first problem. That problem is logged
    // as an error, so that a wrong address is easy to find.
    bool mayHostBeWrong = true;
    // Paths of the background requests that are not delivered yet, oldest first.
    std::list<std::string> queuedRequestPaths;
};

template <class Request>
Task<Response<typename Request::Data>> Api::PostAsync(const Request& request, RequestAuth auth) {
    std::string path(Request::path);
    return ParseResponse<typename Request::Data>(RunDetached(
        app.loop, *this, Send(std::move(path), records::ToForm(request), auth, timeout)));
}

template <class Request>
Task<Response<typename Request::Data>> Api::Call(const Request& request, double deadline) {
    return TreatAlreadyDoneAsOk(CallWithId(request, NewRequestId(), deadline));
}

template <class Request>
Task<Response<typename Request::Data>> Api::CallWithId(const Request& request, RequestId requestId,
                                                       double deadline, RequestAuth auth) {
    std::string path(Request::path);
    return ParseResponse<typename Request::Data>(RunDetached(
        app.loop, *this,
        SendWithRetries(std::move(path), EncodeForm(request, requestId), deadline, auth)));
}

template <class T>
Task<Response<T>> Api::ParseResponse(Task<RawResponse> call) {
    RawResponse received = co_await call;
    Response<T> response{received.status, received.code, std::move(received.message)};
    if constexpr (!std::is_same_v<T, NoData>) {
        ResponseBody<T> body;
        const bool hasData = response || response.status == RequestStatus::AlreadyDone;
        if (hasData &&
            !records::TryReadJson(received.body, records::typeOf<ResponseBody<T>>, &body))
            co_return {};
        response.data = std::move(body.data);
    }
    response.executedAt = received.executedAt;
    co_return response;
}
