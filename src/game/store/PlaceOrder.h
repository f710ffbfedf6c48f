#pragma once
#include <functional>
#include <optional>

#include "engine/core/App.h"
#include "game/store/PayService.h"

struct PlacedOrder {
    std::string number, session;
    std::function<Task<int>()> startPayment;  // the player pays; ends with what the other app says
};

// Opens an order at the game server, for the app by which the player pays. Nothing when it refuses.
Task<std::optional<PlacedOrder>> PlaceOrder(App& app, const IapProduct& product,
                                            PaymentChannel channel);
