#pragma once
#include "engine/net/RemoteCall.h"
#include "engine/records/Record.h"
#include "game/data/BuffNames.h"

class Character;

struct BuffState {
    std::int32_t id = 0;       // kind of the buff, as the number of a BuffNameType
    std::int32_t count = 0;    // fire: damage of the next burn; poison: its amount; others: 1
    std::uint64_t caster = 0;  // network id of the fighter who caused the buff
    RECORD(BuffState, id, count, caster)
    bool operator==(const BuffState&) const = default;
};

struct BuffNetworkData {
    std::vector<BuffState> buffs;
    RECORD(BuffNetworkData, buffs)
};

// Temporary negative effects on a fighter, such as burning or poison. They end with the fight.
// FIREBIRD has no effect of its own: it marks a PlayerBoss that has used the healing of the
// treasure FailedPhoenix. The server controls the buffs and sends the list to the clients.
class Buffs final : public NetComponent {
public:
    Buffs(Object& object, Character& character);
    void OnSpawn() override;
    void Update() override;

    const BuffState* Find(BuffNameType id) const;
    // Returns all buffs, in the order in which they were added.
    const std::vector<BuffState>& GetAllBuffs() const { return buffList.buffs; }

    // Adds a buff, on the server. For fire, `count` is the damage of the next burn. For poison, it
    // is an amount that fades, but causes much damage when it reaches 100. Both add up. For all
    // other buffs, pass 1. Nothing is added after the fight. Players cannot be petrified again at
    // once.
    void Add(BuffNameType id, std::int32_t count, Character& caster);
    void Remove(BuffNameType id);
    void Clear();

    // Saved when a player leaves and restored when they rejoin.
    struct SavedBuffState {
        BuffNetworkData buffs;
        double nextBurnAt = 0, nextPoisonDecreaseAt = 0, petrificationEndsAt = 0;
    };
    SavedBuffState GetSavedState() const {
        return {buffList, nextBurnAt, nextPoisonDecreaseAt, petrificationEndsAt};
    }
    void Restore(SavedBuffState saved);

    Event<> changed;  // the list of buffs has changed; emitted on the server and on clients
    // Notifies the clients that the fighter has resisted petrification by an enemy. Sent at most
    // once after each petrification.
    ClientRpc<NetId> StoneImmuneClientRpc{*this};

private:
    bool IsFighting() const;
    void ApplyBurnDamage();
    void ReducePoison();
    void SendBuffs();
    void HandleBuffList(BuffNetworkData received);
    void UpdatePetrification();
    void HandleBuffListRequest(ClientId client);

    ClientRpc<BuffNetworkData> SendBuffListClientRpc{*this, &Buffs::HandleBuffList};
    PublicServerRpc<> DownloadBuffDataServerRpc{*this, &Buffs::HandleBuffListRequest};

    Character& character;
    BuffNetworkData buffList;
    double nextBurnAt = 0, nextPoisonDecreaseAt = 0, petrificationEndsAt = 0;
    double petrificationImmuneUntil = 0;
    bool isPetrified = false, shouldReportStoneImmunity = false;
};
