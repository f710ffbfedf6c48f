#pragma once
#include <list>

#include "game/account/Api.h"
#include "game/account/Ledger.h"

// The signed-in player's account. This phone has the same record as the game server, in Data, and
// changes it in the same way: by what `Book` says of a deed. What only the server can know, it asks
// for, and takes the whole account over.
class Account : public Tracked {
public:
    explicit Account(App& app);

    // The account of the player who has just signed in. Only a token that the server refuses logs
    // out.
    Task<Outcome<>> InfoMe();  // toasts

    // Asks for a deed, and books it once the game server has agreed. Callers check first what the
    // player can see, and tell of a failure. Deeds follow each other, so both sides come to the
    // same; each goes on to its end, though the screen that awaits it may have closed.
    //
    //     const auto drawn = co_await account.Do<GachaMoonChestRequest>(isOneTime);
    template <class Request>
    Task<Outcome<typename Request::Data>> Do(const Request& ask) {
        return Entrust(app.loop, *this, Carry(*this, ask, {}));
    }
    template <class Request, class... Fields>
    Task<Outcome<typename Request::Data>> Do(Fields... fields) {
        const Request ask{std::move(fields)...};
        return Do(ask);
    }
    // The same for what shows at once. It is gone again when the game server does not agree.
    template <class Request>
    Task<Outcome<typename Request::Data>> DoAtOnce(const Request& ask) {
        const auto show = [ask](const Ledger& account) {
            Book(account, ask, typename Request::Data{});
        };
        return Entrust(app.loop, *this, Carry(*this, ask, show));
    }
    // What the game server has: asked between two deeds, so that none is missing there.
    template <class Request>
    Task<Outcome<typename Request::Data>> Look(Request ask) {
        while (true) {
            if (!turns.empty()) co_await Until(app.loop, [this] { return turns.empty(); });
            const int before = begun;
            auto asked = api.PostAsync(ask);
            auto outcome = co_await asked;
            if (!outcome || begun == before) co_return outcome;
        }
    }
    bool HasToldAll() const { return turns.empty(); }  // and heard the answers
    bool IsSettled() const { return turns.empty() && !data.IsSignedIn(renewing); }

    // Takes over what the game server has, as soon as no deed is under way: after whatever this
    // phone cannot have worked out. It goes on until the server has spoken.
    void RenewSoon();
    Task<> Renew();  // ends with the first answer, or without it

private:
    using Booking = std::function<void(const Ledger&)>;
    using Turn = std::list<Booking>::iterator;
    using Player = std::weak_ptr<StructUser>;
    struct Deed {
        std::string request;  // path and form
        std::int64_t number;
        bool operator==(const Deed&) const = default;
    };

    template <class Request>
    static Task<Outcome<typename Request::Data>> Carry(Account& self, Request ask, Booking shown) {
        const Player player = self.data.me;
        Outcome<typename Request::Data> outcome;
        const Deed deed = self.Name(Request::path, records::ToForm(ask), bool(shown));
        if (!shown && !co_await self.SeesTruth(deed.number)) {
            if (self.WasDone(deed, player)) outcome.ending = doneUnheard<Request>;
            co_return outcome;
        }
        const Turn turn = self.Begin(std::move(shown));
        Task<bool> comingUp = self.ComesUp(turn, player);
        if (co_await comingUp) {
            const DeedNumber number{deed.number};
            auto asked = self.api.PostAsync(ask, Sender::Player, number);
            outcome = co_await asked;
        }
        self.End(turn, deed, player, outcome.ending, outcome.at,
                 [&](const Ledger& account) { Book(account, ask, outcome.data); });
        const bool isUnheard = !outcome && outcome.ending != Ending::Refused;
        (void)co_await self.SeesTruth(deed.number);  // before the player is told that it failed
        if (isUnheard && self.WasDone(deed, player)) outcome.ending = doneUnheard<Request>;
        co_return outcome;
    }
    template <class Request>
    static constexpr Ending doneUnheard =
        std::is_same_v<typename Request::Data, Nothing> ? Ending::Answered : Ending::Done;
    Deed Name(std::string_view path, std::string_view form, bool isShown);
    Task<bool> SeesTruth(std::int64_t deed);
    bool WasDone(const Deed& deed, const Player& player) const;
    Turn Begin(Booking shown);
    Task<bool> ComesUp(Turn turn, Player player);
    void End(Turn turn, const Deed& deed, const Player& player, Ending ending, std::int64_t now,
             const Booking& book);

    void Take(StructMe me);  // from the game server
    void Show(StructMe me);
    Task<Outcome<>> LoadMe();
    Task<> KeepRenewing();
    Task<Ending> AskAnew();

    App& app;
    Data& data;
    Api& api;
    const Tables& tables;
    std::list<Booking> turns;      // of each deed what shows already, though nobody has agreed yet
    std::optional<StructMe> told;  // as the server has it, while more than that is shown
    Player renewing;               // whose account is being asked for
    bool isStale = false;
    bool isInDoubt = false;           // whether a deed was done: its answer was lost
    int begun = 0;                    // deeds
    std::int64_t lastNumber = 0;      // of a deed
    std::vector<Deed> unheard;        // that are not known to be done
    std::list<std::int64_t> awaited;  // those whose callers will tell what has become of them
    int asked = 0, heard = 0;         // for the whole account
    double mayStillArrive = 0;        // until then, a request that nobody has answered
};
