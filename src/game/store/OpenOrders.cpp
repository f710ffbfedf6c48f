#include "game/store/OpenOrders.h"

#include "engine/records/Json.h"
#include "engine/records/RecordError.h"

static constexpr std::string_view key = "openOrders";

static std::vector<OpenOrder> All(const Storage& storage) try {
    const std::string text = storage.GetString(key);
    return text.empty() ? std::vector<OpenOrder>()
                        : records::FromJson<std::vector<OpenOrder>>(text);
} catch (const records::RecordError&) {
    return {};  // of another version
}

std::vector<OpenOrder> OpenOrdersOf(const Storage& storage, const std::string& player) {
    std::vector<OpenOrder> orders = All(storage);
    std::erase_if(orders, [&](const OpenOrder& order) { return order.player != player; });
    return orders;
}

std::optional<OpenOrder> FindOpenOrder(const Storage& storage, const std::string& number) {
    for (OpenOrder& order : All(storage))
        if (order.number == number) return std::move(order);
    return {};
}

static void Save(Storage& storage, const std::vector<OpenOrder>& orders) {
    storage.SetString(key, records::ToJson(orders));
}

void Keep(Storage& storage, const OpenOrder& order) {
    std::vector<OpenOrder> orders = All(storage);
    orders.push_back(order);
    Save(storage, orders);
}

void NotePaid(Storage& storage, const std::string& number) {
    std::vector<OpenOrder> orders = All(storage);
    for (OpenOrder& order : orders) order.isPaid |= order.number == number;
    Save(storage, orders);
}

bool Forget(Storage& storage, const std::string& number) {
    std::vector<OpenOrder> orders = All(storage);
    if (std::erase_if(orders, [&](const OpenOrder& order) { return order.number == number; }) == 0)
        return false;
    Save(storage, orders);
    return true;
}
