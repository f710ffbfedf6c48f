#include "game/battle/fighters/NetEvent.h"

#include <algorithm>

#include "engine/records/Bytes.h"

using enum NetType;

// Visits what travels of an event, in its order, until a visit fails. False for what only the
// server tells.
static bool EachField(auto& event, auto&& visit) {
    switch (event.type) {
        case CRY:
        case HEART:
        case CHEER:
        case FLOWER:
        case STOPEMOTE:
        case DANCINGCAT:
            return true;
        case THROWFIREWORK:
            return visit(event.x) && visit(event.z);
        case SETBONUSISIL:
        case SETBONUSDARKKNIGHT:
            return visit(event.target);
        case DEATHPET:
        case UNICORNPET:
            return visit(event.owner) && visit(event.petId);
        case DRAGONPET:
        case ZEROPET:
        case SICKLEPET:
        case LINNEAPET:
            return visit(event.owner) && visit(event.target) && visit(event.petId);
        default:
            return false;
    }
}

std::vector<std::uint8_t> Serialize(const NetEventData& data) {
    std::vector<std::byte> bytes;
    const auto append = [&bytes](const auto& field) {
        records::AppendBytes(bytes, field);
        return true;
    };
    append(data.type);
    EachField(data, append);
    std::vector<std::uint8_t> sent(bytes.size());
    std::ranges::transform(bytes, sent.begin(),
                           [](std::byte one) { return std::to_integer<std::uint8_t>(one); });
    return sent;
}

std::optional<NetEventData> Deserialize(const std::vector<std::uint8_t>& bytes) {
    std::span<const std::byte> rest = std::as_bytes(std::span(bytes));
    const auto take = [&rest](auto& field) { return records::TakeBytes(rest, field); };
    NetEventData data;
    if (!take(data.type) || !EachField(data, take) || !rest.empty()) return {};
    return data;
}

void NetEvent::Broadcast(NetType type) { BroadcastClientRpc(type); }

void NetEvent::PredictThenSync(NetEventData data) {
    if (!session.IsClient() || !net.IsOwned()) return;
    data.owner = net.Id();
    happened.Emit(data);
    if (!session.IsHost()) PredictThenSyncServerRpc(Serialize(data));
}

void NetEvent::Relay(std::vector<std::uint8_t> bytes) {
    const std::optional<NetEventData> told = Deserialize(bytes);
    const bool isOwn = told && (told->owner == 0 || told->owner == net.Id());
    if (isOwn) PredictThenSyncClientRpc(std::move(bytes));
}

void NetEvent::Take(std::vector<std::uint8_t> bytes) {
    const std::optional<NetEventData> told = Deserialize(bytes);
    if (told && !net.IsOwned()) happened.Emit(*told);
}
