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

void Keep(Storage& storage, const OpenOrder& order) {
    std::vector<OpenOrder> orders = All(storage);
    orders.push_back(order);
    storage.SetString(key, records::ToJson(orders));
}

void Forget(Storage& storage, const OpenOrder& order) {
    std::vector<OpenOrder> orders = All(storage);
    std::erase_if(orders, [&](const OpenOrder& kept) { return kept.number == order.number; });
    storage.SetString(key, records::ToJson(orders));
}
