#pragma once
#include <list>

#include "game/account/AccountState.h"
#include "game/account/Api.h"
#include "game/account/Reloader.h"

class Data;
struct MyAccount;
struct StructUser;

// The signed-in player's account. The client and the game server each have a copy of it, and change
// both copies with the same function, `ApplyChange`. If the client cannot compute a change itself,
// it reloads the whole account from the game server.
//
// A request with such a function is called a mutation. Mutations are sent one after another:
//
// Waiting: a mutation waits until the earlier ones have ended. It fails if the game server does not
// respond to any of them for `Api::timeout` seconds.
//
// Sending: a mutation has a request ID, and is sent repeatedly until a response arrives or it times
// out. The game server executes each ID only once, and repeats its response. If the game server
// accepts the mutation, the client applies the same change to its own copy.
//
// Timeout: the caller gets `RequestStatus::NoResponse`, and the client stops repeating the
// mutation. Before it sends any other mutation, it asks the game server whether this one was
// executed: see ResolveUnconfirmedMutation.
class Account : public WeakRefTarget {
    template <class Request>
    using LateCallback = std::function<void(const typename Request::Data&)>;

public:
    explicit Account(App& app);
    ~Account();

    // Loads the account of the player whose token is stored on this phone. Shows a toast if this
    // fails. Signs the player out only if the game server rejects the token.
    Task<Response<>> InfoMe();

    // Replaces the client's copy of the account. Also creates `Data::me` if nobody was signed in.
    void SetAccount(const StructMe& me);

    // Sends a mutation, and applies its change after the game server has accepted it. The mutation
    // continues even if the screen that awaits it is closed.
    //
    //     const auto drawn = co_await account.Execute<GachaMoonChestRequest>(isOneTime);
    //
    // `onLateResponse` is for responses that must not be lost, such as the start of a duel. It is
    // called if the request has timed out, but the client learns later that the game server has
    // executed it. The screen may be closed by then. If the player has made the same request again,
    // that request gets the response instead. `onLateResponse` is then only called if that request
    // is never sent.
    //
    // `beforeSending` can store the request's ID, so that the response can still be fetched after a
    // restart of the app.
    template <class Request>
    Task<Response<typename Request::Data>> Execute(
        const Request& request, LateCallback<Request> onLateResponse = {},
        std::function<void(RequestId)> beforeSending = {}) {
        return RunDetached(
            app.loop, *this,
            RunMutation(request, {}, std::move(onLateResponse), false, std::move(beforeSending)));
    }
    template <class Request, class... Fields>
    Task<Response<typename Request::Data>> Execute(Fields... fields) {
        const Request request{std::move(fields)...};
        return Execute(request);
    }
    // Like Execute, but the player sees the change at once. It is undone if the request fails.
    template <class Request>
    Task<Response<typename Request::Data>> ExecuteOptimistic(const Request& request) {
        const auto change = [request](const AccountState& account) {
            ApplyMutation(account, request, {});
        };
        return RunDetached(app.loop, *this, RunMutation(request, change, {}));
    }
    // Like Execute, but for requests that the client sends by itself, such as one for a new
    // achievement. If such a request has timed out, but was executed, the player is not told, and
    // their later requests are not discarded. See ResolveUnconfirmedMutation.
    template <class Request>
    Task<Response<typename Request::Data>> ExecuteInBackground(const Request& request) {
        return RunDetached(app.loop, *this, RunMutation(request, {}, {}, true));
    }
    // Requests data from the game server while no mutation is in flight, so that the response
    // includes all earlier changes. But if a mutation has timed out, its change and those of the
    // mutations behind it can be missing.
    template <class Request>
    Task<Response<typename Request::Data>> Query(Request request) {
        const double requestedAt = app.loop.clock.realTime;
        while (true) {
            if (!co_await WaitUntilNoRequestInFlight(requestedAt)) co_return {};
            const int sentBefore = sentMutationCount;
            auto response = co_await api.Call(request, GetRequestDeadline(requestedAt));
            if (!response || sentMutationCount == sentBefore) co_return response;
            lastResponseAt = app.loop.clock.realTime;
        }
    }
    // Returns true if no mutation is being sent. Some may still wait behind one that has timed out.
    bool HasNoRequestInFlight() const {
        return pendingMutations.empty() ||
               pendingMutations.front().state == AccountMutation::SendState::Unconfirmed;
    }
    // Returns true if no mutation is being sent or waiting to be sent. The queue may still contain
    // a single one that has timed out.
    bool HasNonePending() const { return HasNoRequestInFlight() && pendingMutations.size() <= 1; }
    bool IsSynced() const { return pendingMutations.empty() && accountReloader.IsIdle(); }
    bool IsFullySynced() const;  // like IsSynced, but also checks the data added by AddDataToReload

    // Changes a part of the confirmed account to what the game server has sent. Changes of
    // ExecuteOptimistic that are not confirmed yet remain visible.
    void UpdateAccountFromServer(const std::function<void(MyAccount&)>& change);

    // Reloads the whole account as soon as no mutation is in flight. Call it after changes that the
    // client cannot compute. Retries until the game server accepts or refuses the request.
    void RequestReload() { accountReloader.Request(); }
    Task<> Reload();  // like RequestReload, but also waits until the first attempt has ended
    bool IsAccountReloaded() const { return accountReloader.IsIdle(); }
    // Adds data that has its own requests and is reloaded after each reload of the account. Reload
    // does not wait for it. `fetch` is called again until it returns true. It is never removed, so
    // it must not use a screen.
    void AddDataToReload(std::function<Task<bool>()> fetch);

private:
    using AccountChange = std::function<void(const AccountState&)>;
    // The response to a mutation that had timed out, but was executed by the game server. `data` is
    // a function that passes it to `onLateResponse` of Execute. Without `onLateResponse`, it tells
    // the player that the mutation has succeeded.
    using LateResponse = Response<std::function<void()>>;
    struct AccountMutation {
        enum class SendState {
            Waiting,  // waits until earlier mutations have ended
            Sent,
            Unconfirmed,      // timed out; the game server may have executed it
            DiscardedUnsent,  // will not be sent, see ResolveUnconfirmedMutation
        };
        SendState state = SendState::Waiting;
        std::string_view path;
        std::string form;  // the request's fields, encoded
        RequestId requestId;
        // The player sees this change before the game server has accepted it.
        AccountChange optimisticChange;
        std::weak_ptr<StructUser> player;
        double requestedAt;       // by Clock::realTime
        bool isBackground;        // sent by the client itself, see ExecuteInBackground
        bool isRepeated = false;  // repeats a request that had timed out but was executed
        std::function<Task<LateResponse>(RequestId)> fetchLateResponse{};
        // Only set if this mutation repeats an earlier one that had timed out, but was executed. If
        // this mutation is never sent, the function is called: it is LateResponse::data of the
        // earlier one.
        std::function<void()> onSuperseded{};
    };
    using MutationIterator = std::list<AccountMutation>::iterator;

    template <class Request>
    static void ApplyMutation(const AccountState& account, const Request& request,
                              const typename Request::Data& response) {
        constexpr bool isIncluded = requires { ApplyChange(account, request, response); };
        static_assert(isIncluded, "include the header in which its ApplyChange is declared");
        ApplyChange(account, request, response);
    }
    template <class Request>
    Task<Response<typename Request::Data>> RunMutation(
        Request request, AccountChange optimisticChange, LateCallback<Request> onLateResponse,
        bool isBackground = false, std::function<void(RequestId)> beforeSending = {}) {
        Response<typename Request::Data> response;
        const MutationIterator mutation = QueueMutation(Request::path, records::ToForm(request),
                                                        std::move(optimisticChange), isBackground);
        if (onLateResponse)
            mutation->fetchLateResponse = [this, request, onLateResponse](RequestId requestId) {
                return FetchLateResponse(request, requestId, onLateResponse);
            };
        if (co_await WaitForEarlierMutations(mutation)) {
            if (beforeSending) beforeSending(mutation->requestId);
            response = co_await api.CallWithId(request, mutation->requestId);
        }
        const bool isApplied = FinishMutation(
            mutation, response.status, response.executedAt,
            [&](const AccountState& account) { ApplyMutation(account, request, response.data); });
        if (response.status == RequestStatus::AlreadyDone) {
            if (!isApplied) co_await WaitForReload();
            response.status = RequestStatus::Ok;
        }
        co_return response;
    }
    template <class Request>
    Task<LateResponse> FetchLateResponse(Request request, RequestId requestId,
                                         LateCallback<Request> onLateResponse) {
        auto response = co_await api.CallWithId(request, requestId);
        const auto notifyCaller = [onLateResponse, data = std::move(response.data)] {
            onLateResponse(data);
        };
        co_return {.status = response.status, .data = notifyCaller};
    }
    // Returns when a request from the time `requestedAt` times out. Both are times of
    // Clock::realTime. Each response to a mutation restarts the timeout, because requests wait for
    // earlier ones.
    double GetRequestDeadline(double requestedAt) const;
    Task<bool> WaitUntilNoRequestInFlight(double requestedAt);
    MutationIterator QueueMutation(std::string_view path, std::string form,
                                   AccountChange optimisticChange, bool isBackground);
    Task<bool> WaitForEarlierMutations(MutationIterator mutation);
    // Removes a mutation from the queue, or marks it as unconfirmed if it was sent but has timed
    // out. Returns whether its change was applied.
    bool FinishMutation(MutationIterator mutation, RequestStatus status, std::int64_t executedAt,
                        const AccountChange& change);
    Task<RequestStatus> ResolveUnconfirmedMutation();

    Task<Response<>> LoadAfterSignIn();
    Task<RequestStatus> ReloadAccountOnce();
    Task<> WaitForReload();  // waits for a reload that was already requested
    void ApplyChangeTo(MyAccount& me, const AccountChange& change, std::int64_t now) const;
    void PublishAccount();  // updates `Data::account`, which the screens watch

    App& app;
    Data& data;
    Api& api;
    const Tables& tables;
    // Oldest first. Only the first one can have the state Sent or Unconfirmed.
    std::list<AccountMutation> pendingMutations;
    int sentMutationCount = 0;
    // When a response last restarted the timeout of all waiting requests, as Clock::realTime.
    double lastResponseAt = 0;
    // The account without optimistic changes. What the player sees includes them.
    const std::unique_ptr<MyAccount> accountOnServer;
    int accountPublishCount = 0;
    Reloader accountReloader{app, [this] { return ReloadAccountOnce(); }};
    std::list<Reloader> additionalReloaders;
};
