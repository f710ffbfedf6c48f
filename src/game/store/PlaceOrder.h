#pragma once
#include <functional>
#include <optional>

#include "engine/core/App.h"
#include "game/store/PayService.h"

struct PlacedOrder {
    std::string number;
    std::string sessionKey;                   // needed for queries about the order; may be empty
    std::function<Task<int>()> startPayment;  // opens the payment app; returns 0 if paid
};

// Places an order on the game server. Returns nothing if that fails.
Task<std::optional<PlacedOrder>> PlaceOrder(App& app, const IapProduct& product,
                                            PaymentChannel channel);
