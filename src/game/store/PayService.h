#pragma once
#include "engine/core/App.h"
#include "engine/records/Enum.h"
#include "game/store/Products.h"

class Data;
struct PendingOrder;
struct Purchase;

// Returns whether players can buy products for real money. If not, no screen offers them any.
bool HasPaymentService(const Data& data);

ENUM(PaymentChannel, Wechat, Alipay, MiniWechat, MiniDouyin)

// Sells products for real money: places an order on the game server, opens the app in which the
// player pays, and asks the game server whether they have paid. An order that may have been paid
// blocks the next one of the same product.
class PayService : public WeakRefTarget {
public:
    explicit PayService(App& app);

    // Returns the payment method of a mini game's container. Empty if there is no container.
    std::optional<PaymentChannel> GetMiniGamePaymentChannel() const;

    // Starts a purchase. It continues when the player leaves the screen. If it fails, the player
    // sees a message.
    void Buy(const IapProduct& product, PaymentChannel channel, int guildId = 0);

    // Asks the game server about open orders until they are settled or expire. Call this once after
    // each start or sign-in, when the home screen can show the results.
    void TrackPendingOrders();
    // Shows purchases that the player has not seen yet. Call it when the home screen opens.
    void ShowNewPurchases();
    // Returns whether the player may have paid for an order that is not confirmed yet.
    bool HasPendingOrder() const;

    // Emitted when the account contains a new purchase. The number is the time of the order, in
    // Unix seconds.
    Event<const IapProduct&, std::int64_t> purchaseCompleted;
    // Emitted by ShowNewPurchases for each purchase, until RemovePurchase is called for it.
    Event<const Purchase&> purchaseFound;

    App& app;

private:
    enum class State {  // of an order on the game server; see also OrderState
        // The game server has not answered, or it may not know of the payment yet.
        OrderPending,
        OrderUnpaid,  // the game server knows of no payment so far
        OrderSettled,
    };
    // The result that the payment app reports. It does not name the order.
    struct PaymentReport {
        bool isPaid = false;
        bool isResultCertain = false;  // false: the result may belong to one of several orders
    };
    struct OrderStatus {
        State state{};
        std::optional<std::string> content{};  // what the player got; no value if they got nothing
    };

    Task<> RunPurchase(IapProduct product, PaymentChannel channel, int guildId);
    Task<bool> IsEarlierOrderPaid(IapProduct product);
    Task<PaymentReport> AwaitPayment(std::string number, PaymentChannel channel, Task<int> payment);
    Task<State> ConfirmPayment(std::string number);
    Task<> PollOrderUntilSettled(std::string number);
    Task<State> PollOrderState(std::string number);
    Task<OrderStatus> QueryOrder(PendingOrder order);
    std::vector<PendingOrder> GetPendingOrders() const;
    bool IsRecent(const PendingOrder& order) const;
    bool IsPossiblyPaid(const PendingOrder& order) const;
    void ShowNewPurchasesIfAtHome();
    void ReportConfirmedPurchase(const PendingOrder& order);

    struct PurchaseTaskOwner : WeakRefTarget {};  // its destruction cancels the tasks that it owns
    // Owns all running purchases of the player. It is replaced when the player signs out, which
    // cancels them.
    std::optional<PurchaseTaskOwner> purchaseTaskOwner{std::in_place};
    // Owns the task that waits for a payment app. It is replaced when the player pays the next
    // order, which cancels the task.
    std::optional<PurchaseTaskOwner> paymentTaskOwner;
    // For each payment method, the orders for which the payment app has not reported a result.
    std::map<PaymentChannel, std::vector<std::string>> ordersWithoutPaymentReport;
    double lastPaymentAt = 0;  // when a payment app was last opened, by Clock::realTime
};
