#pragma once
#include <array>
#include <string>

class Tables;

// Attributes that equipment and gems can increase. Each number is also an id in the table Equip.
// Ids from `firstAbilityKey` on are abilities, which a player either has or does not have, and the
// skills of suits.
enum class AttrKey : std::int32_t {
    MaxHp = 1,
    Attack,
    WeaponAttack,  // percent
    Defense,
    // AttackSpeed, Critical, CriticalDamage and PetAttackMultiplier are fractions: 0.1 means 10 %.
    AttackSpeed,
    Critical,
    CriticalDamage,
    MoveSpeed,
    AttackRange,
    Coin,
    PetAttackMultiplier,
};
constexpr std::int32_t firstAbilityKey = 100;

class AttrsWrapper {  // up to six attributes of an item or a gem, with their amounts
public:
    struct AttributePair {
        std::int32_t key = 0;  // an AttrKey or an ability; 0 if unused
        float value = 0;
    };

    AttrsWrapper() = default;

    // Reads the attributes from the columns k1 to k6 and v1 to v6 of a table row, and multiplies
    // them by `factor`. Abilities, the attack range and a negative attack speed are not multiplied.
    template <class Row>
    explicit AttrsWrapper(const Row& row, float factor = 1)
        : attributePairs{{{row.k1, row.v1},
                          {row.k2, row.v2},
                          {row.k3, row.v3},
                          {row.k4, row.v4},
                          {row.k5, row.v5},
                          {row.k6, row.v6}}} {
        Scale(factor);
    }

    // Adds an amount to an attribute. Does nothing if there are already six other attributes.
    void Add(std::int32_t key, float value);
    void Add(const AttrsWrapper& other);
    float Get(AttrKey key) const;
    const std::array<AttributePair, 6>& GetAttributePairs() const { return attributePairs; }

    struct TextColumns {  // texts for two columns: in each line, a name and its value
        std::string attributeNames, attributeValues;
    };
    TextColumns GetAttrSpanDesc(const Tables& tables) const;

private:
    void Scale(float factor);

    std::array<AttributePair, 6> attributePairs{};
};

std::string GetAttrKeyLine(const Tables& tables, std::int32_t key);  // icon and name
std::string GetAttrValueLine(const Tables& tables, std::int32_t key, float value);
