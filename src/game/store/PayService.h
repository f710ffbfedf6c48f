#pragma once
#include "engine/core/App.h"
#include "game/store/Products.h"

enum class PaymentChannel { Wechat, Alipay };

// Sells for real money: the game server opens an order, the host app collects, and the game server
// confirms. Only then is the account credited. A service of the app.
class PayService : public Tracked {
public:
    explicit PayService(App& app) : app(app) {}

    // Goes on to its end, whatever the player does meanwhile. Failures are told.
    void Buy(const IapProduct& product, PaymentChannel channel, int guildId = 0);

    // Credited already; the text is what the game server said of it.
    Event<const IapProduct&, const std::string&> bought;

    App& app;

private:
    Task<> Sell(const IapProduct& product, PaymentChannel channel, int guildId);
    Task<std::optional<std::string>> Trade(const IapProduct& product, PaymentChannel channel);
    void Report(const IapProduct& product, PaymentChannel channel) const;
};
