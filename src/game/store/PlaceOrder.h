#pragma once
#include <functional>
#include <optional>

#include "engine/core/App.h"
#include "game/store/PayService.h"

struct PlacedOrder {
    std::string number, sessionKey;
    // Opens the payment app. The result is 0 if the player has paid.
    std::function<Task<int>()> startPayment;
};

// Places an order on the game server. `channel` is the payment method that the player has chosen.
// Returns nothing if that fails.
Task<std::optional<PlacedOrder>> PlaceOrder(App& app, const IapProduct& product,
                                            PaymentChannel channel);
