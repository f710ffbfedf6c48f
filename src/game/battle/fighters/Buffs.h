#pragma once
#include "engine/net/NetCall.h"
#include "game/battle/run/NetworkData.h"
#include "game/data/BuffNames.h"

class Character;

// What hinders a fighter for a while: it burns, is slow, weak, fragile, of stone, poisoned or rots.
// All of it ends with the fight. The server decides; clients have the list.
class Buffs final : public NetComponent {
public:
    Buffs(Object& object, Character& character);
    void OnSpawn() override;
    void Update() override;

    const BuffState* Find(BuffNameType id) const;
    const std::vector<BuffState>& List() const { return list.buffs; }  // in the order they came

    // On the server. Fire and poison add up to what is there: the count is what a burn costs first,
    // or the poison in percent. All others are there or not; rot is as strong as its caster's suit.
    // Nothing is added once the fight is over.
    void Add(BuffNameType id, std::int32_t count, Character& caster);
    void Remove(BuffNameType id);
    void Clear();

    // For who returns: what held as they left.
    struct SavedState {
        BuffNetworkData list;
        double burnsAt = 0, decaysAt = 0, freeAt = 0;
    };
    SavedState Get() const { return {list, burnsAt, decaysAt, stoneEndsAt}; }
    void Restore(SavedState held);

    Event<> changed;  // on each peer
    ClientRpc<NetId> StoneImmuneClientRpc{
        *this};  // once after each stone: that enemy's was refused

private:
    bool IsFighting() const;
    void Burn();
    void Decay();
    void Send();
    void HandleBuffList(BuffNetworkData now);
    void Petrify();
    void Download(ClientId client);

    ClientRpc<BuffNetworkData> SendBuffListClientRpc{*this, &Buffs::HandleBuffList};
    PublicServerRpc<> DownloadBuffDataServerRpc{*this, &Buffs::Download};

    Character& character;
    BuffNetworkData list;
    double burnsAt = 0, decaysAt = 0, stoneEndsAt = 0;  // when each of them goes on
    double immuneUntil = 0;                             // to stone
    bool isStone = false, willTellImmune = false;
};
