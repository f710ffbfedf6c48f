#pragma once
#include <array>
#include <string>

#include "game/data/Tables.h"

// What equipment and gems can add to. Every key, and each from `firstAbility` on, which names
// something that is either there or not, is a row of Equip too.
enum class AttrKey : std::int32_t {
    MaxHp = 1,
    Attack,
    WeaponAttack,  // percent
    Defense,
    AttackSpeed,  // this one, the next two and the pets' are shares
    Critical,
    CriticalDamage,
    MoveSpeed,
    AttackRange,
    Coin,
    PetAttackMultiplier,
};
constexpr std::int32_t firstAbility = 100;

// What a piece or a gem adds: up to six attributes, each once.
class AttrsWrapper {
public:
    struct Pair {
        std::int32_t key = 0;  // 0: none
        float value = 0;
    };

    AttrsWrapper() = default;

    // Of a row of a table. The factor leaves abilities, the range and what slows attacks as they
    // are.
    template <class Row>
    explicit AttrsWrapper(const Row& row, float factor = 1)
        : pairs{{{row.k1, row.v1},
                 {row.k2, row.v2},
                 {row.k3, row.v3},
                 {row.k4, row.v4},
                 {row.k5, row.v5},
                 {row.k6, row.v6}}} {
        Scale(factor);
    }

    void Add(std::int32_t key, float value);  // a seventh attribute is dropped
    void Add(const AttrsWrapper& other);
    float Get(AttrKey key) const;
    const std::array<Pair, 6>& Pairs() const { return pairs; }

    // Two columns of as many lines: names with icons, and values.
    struct Span {
        std::string keys, values;
    };
    Span GetAttrSpanDesc(const Tables& tables) const;

private:
    void Scale(float factor);

    std::array<Pair, 6> pairs{};
};

std::string GetAttrKeyLine(const Tables& tables, std::int32_t key);
std::string GetAttrValueLine(const Tables& tables, std::int32_t key, float value);
