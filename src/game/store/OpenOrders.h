#pragma once
#include "engine/core/Storage.h"
#include "engine/records/Record.h"
#include "game/store/PayService.h"

// An order for which the player may have paid, and the game server has not answered yet.
struct OpenOrder {
    std::string player;  // their id
    std::string number;
    std::int32_t product = 0;
    PaymentChannel channel{};
    std::string session;  // by which a container's order is asked for
    RECORD(OpenOrder, player, number, product, channel, session)
};

// They lie with the stored values, so that they outlast the app.
std::vector<OpenOrder> OpenOrdersOf(const Storage& storage, const std::string& player);
void Keep(Storage& storage, const OpenOrder& order);
void Forget(Storage& storage, const OpenOrder& order);
