#pragma once
#include "engine/core/App.h"
#include "engine/records/Enum.h"
#include "game/store/Products.h"

class PlayerWaits;
struct OpenOrder;

ENUM(PaymentChannel, Wechat, Alipay, MiniWechat, MiniDouyin)

// Sells for real money: the game server opens an order, the host app or a mini game's container
// collects, and the game server confirms. What that has brought comes with the account, which is
// loaded anew. An order that may have been paid is kept on the phone, and asked for again until the
// game server has answered. A service of the app.
class PayService : public Tracked {
public:
    explicit PayService(App& app);

    // A container collects in its own way; elsewhere the player chooses.
    std::optional<PaymentChannel> ContainerChannel() const;

    // Goes on to its end, whatever the player does meanwhile. Failures are told.
    void Buy(const IapProduct& product, PaymentChannel channel, int guildId = 0);

    // After a start: asks for what is still open. An account that was loaded before the end of it
    // may lack what that has brought.
    Task<bool> AskForOpenOrders();  // whether it has brought something
    // Once the player can see it: tells what that has found, and goes on asking for the rest.
    void TellOfOpenOrders();
    void TellFound();           // as home opens: what has come since it closed
    bool HasOpenOrder() const;  // which may have been paid

    // The account has it already; the text is what the game server said of it.
    Event<const IapProduct&, const std::string&> bought;

    App& app;

private:
    enum class Payment {
        Made,
        Failed,
        Cancelled,
        Unknown,  // nothing has come from the other app, and by now the player buys again
        Unheard,  // nor from the game server
    };
    enum class Verdict { Unheard, Unpaid, Paid };  // the game server's
    struct Confirmation {
        Verdict verdict{};
        std::string content;  // what the order has brought, if it was paid
    };
    struct Found {
        const IapProduct& product;
        PaymentChannel channel;
        std::string content;
    };

    Task<> Sell(const IapProduct& product, PaymentChannel channel, int guildId);
    Task<Payment> Collect(OpenOrder order, Task<int> collecting, std::optional<PlayerWaits>& waits);
    Task<Confirmation> Ask(OpenOrder order);
    Task<Confirmation> Confirm(OpenOrder order);
    Task<Confirmation> ConfirmSoon(OpenOrder order);
    Task<> AskAgain(OpenOrder order);
    void Tell(const Found& found);
    void TellAtHome(const Found& bought);

    struct Buyer : Tracked {};
    std::optional<Buyer> buyer{std::in_place};  // ends as they sign out, and with it what they buy
    std::vector<Found> found;
    int orders = 0;  // that were handed to other apps
};
