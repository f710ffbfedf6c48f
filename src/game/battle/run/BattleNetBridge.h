#pragma once
#include "engine/net/NetCall.h"
#include "engine/net/NetVariable.h"
#include "engine/records/Enum.h"
#include "game/battle/run/NetRandom.h"
#include "game/battle/run/NetworkData.h"

// What the players wait for.
ENUM(WaitReason, Nothing, Friend, FriendReturns, End)

struct NoticeNetworkData {
    WaitReason waiting{};
    std::int32_t seconds = 0;  // left
    RECORD(NoticeNetworkData, waiting, seconds)
    bool operator==(const NoticeNetworkData&) const = default;
};

// The session's own object: where the battle is, and what its players wait for. The server writes
// it, every peer's scene follows.
class BattleNetBridge final : public NetComponent {
public:
    using NetComponent::NetComponent;
    void OnSpawn() override;

    NetVariable<LevelNetworkData> levelNetworkData{*this};
    NetVariable<NoticeNetworkData> notice{*this};
    NetVariable<bool> hasQuitFriend{*this};  // after the notice, whose place its own words take

    // For who comes into a battle in which treasures were taken already.
    ClientRpc<NetRandom::Pool, NetRandom::Pool> RestorePools{*this, &BattleNetBridge::HandlePools};

    PublicServerRpc<> ForceQuitByUserServerRpc{*this, &BattleNetBridge::HandleQuit};

private:
    void OnPassChanged(int indexPass);
    void HandlePools(NetRandom::Pool poolP1, NetRandom::Pool poolP2);
    void HandleQuit(ClientId sender);
};
