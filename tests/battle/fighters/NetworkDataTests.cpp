#include <doctest/doctest.h>

#include "engine/records/Bytes.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Bonuses.h"
#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Damage.h"
#include "game/battle/fighters/NetworkData.h"

template <class T>
static std::string Hex(const T& record) {
    std::vector<std::byte> bytes;
    records::Serialize(bytes, record);
    std::string text;
    for (const std::byte byte : bytes)
        for (const int shift : {4, 0}) text += "0123456789abcdef"[int(byte) >> shift & 15];
    return text;
}

TEST_CASE("the binary format in which fighters are sent does not change by mistake") {
    CHECK(Hex(TransformNetworkData{18, -1000, 359}) == "1200000018fcffff6701");
    CHECK(Hex(HPNetworkData{100, 7}) == "640000000700000000000000");
    CHECK(Hex(DamageNetworkData{7, AttackType::CRITICAL}) == "070000000000000002000000");
    CHECK(Hex(BuffNetworkData{{{1, 2, 3}}}) == "0100000001000000020000000300000000000000");
    CHECK(Hex(TreasuresNetworkData{{71, 5}}) == "020000004700000005000000");
    CHECK(Hex(Attribute::Values{.HPMax = 1, .attackSpeed = 1}).size() == 2 * 52);
    CHECK(FormatForLog(BuffNetworkData{{{1, 2, 3}, {4, 5, 6}}}) ==
          "ID: 4, Count: 5, Caster: 6, ID: 1, Count: 2, Caster: 3");
    CHECK(FormatForLog(TreasuresNetworkData{{71, 5}}) == "71, 5");
    CHECK(FormatForLog(TreasuresNetworkData{}) == "No Treasures");
    CHECK(FormatForLog(Bonus{.HPMax = 0.5f, .petAttackMultiplier = 2}) ==
          "HPMax: 0.5, Attack: 0, Weapon: 0, Defense: 0, Speed: 0, AttackRange: 0, "
          "PetAttackMultiplier: 2, Critical: 0, CriticalEffect: 0, AttackSpeed: 0, "
          "PetAttackSpeed: 0, Coin: 0");
}
