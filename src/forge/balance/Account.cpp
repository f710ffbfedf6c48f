// What a player has who has just reached a level.
#include <algorithm>

#include "forge/balance/Fight.h"
#include "game/battle/fighters/PlayerAttributes.h"
#include "game/data/Looks.h"
#include "game/data/Suits.h"

namespace {

// The pieces that chests hold, by quality.
std::array<std::vector<LookItem>, 5> PiecesByQuality(const Tables& tables) {
    std::array<std::vector<LookItem>, 5> pieces;
    for (std::span<const Suit> suits : {LegendSuits(), NormalSuits()})
        for (const Suit& suit : suits)
            for (const LookItem& item : suit.Items()) {
                const LookItem piece = WithQuality(tables, item);
                pieces[piece.quality].push_back(piece);
            }
    return pieces;
}

class Wardrobe {
public:
    void Add(const LookItem& drawn) {
        auto owned = std::ranges::find_if(
            pieces, [&](const LookItem& piece) { return piece.IsSamePiece(drawn); });
        if (owned == pieces.end()) owned = pieces.insert(owned, drawn);
        ++owned->count;
    }

    // The piece of each kind that helps most in a fight.
    std::array<AttrsWrapper, slots> Best(const Tables& tables, int level, int& gemPlaces) const {
        std::array<AttrsWrapper, slots> best;
        std::array<double, slots> worth{};
        std::array<int, slots> places{};
        for (const LookItem& piece : pieces) {
            const AttrsWrapper gives = GetAttrsWrapper(tables, piece, level);
            const double attack = piece.typeItem == ItemType::WEAPON ? 1.5 : 1;
            const double value =
                gives.Get(AttrKey::MaxHp) / 10 + gives.Get(AttrKey::Attack) * attack;
            const auto slot = static_cast<std::size_t>(piece.typeItem);
            if (value <= worth[slot]) continue;
            worth[slot] = value;
            best[slot] = gives;
            places[slot] = 2 * piece.quality;
        }
        for (int count : places) gemPlaces += count;
        return best;
    }

private:
    std::vector<LookItem> pieces;
};

}  // namespace

Strength Simulation::Account(int level, Dice& chance) const {
    static constexpr int startPiece = 1;
    const auto pieces = PiecesByQuality(tables);
    const int wins = tables.GetMedalByLevel(level).second->medal;
    const double days = wins / assumed.winsADay;

    Wardrobe wardrobe;
    for (ItemType type : {ItemType::TOP, ItemType::BOTTOM, ItemType::WEAPON})
        wardrobe.Add(WithQuality(tables, {.id = startPiece, .typeItem = type}));
    for (int drawn = 0; drawn < days * assumed.piecesADay; ++drawn) {
        // A percent more of epic pieces opens every few levels.
        const int medals = static_cast<int>(drawn / assumed.piecesADay * assumed.winsADay);
        int epicPercent = 0;
        for (const MedalData& row : tables.GetAllMedals())
            if (row.medal <= medals && row.type == MedalType::MECHANISM)
                epicPercent = std::max(epicPercent, std::atoi(row.content.c_str()));
        const double luck = chance.Share() * 100;
        wardrobe.Add(chance.Of(pieces[luck < epicPercent ? 3 : luck < epicPercent + 16 ? 2 : 1]));
    }
    for (int drawn = 0; drawn < days * assumed.moonChestsADay; ++drawn)
        wardrobe.Add(chance.Of(pieces[chance.Share() < 0.068 ? 4 : 3]));

    int gemPlaces = 0;
    Attribute::Original of{.hpMax = GetPlayerBaseHPMax(level),
                           .attack = GetPlayerBaseAttack(level),
                           .weapon = 100,
                           .defense = 100,
                           .attackSpeed = 1,
                           .critical = 0.2f,
                           .criticalEffect = 1};
    for (const AttrsWrapper& gives : wardrobe.Best(tables, level, gemPlaces))
        for (const auto& [key, value] : gives.Pairs()) AddValueFromEquip(of, key, value);

    // Gems come slowly: of each epic kind as many.
    const double gemsOfAKind = std::min<double>(wins / 12.0, gemPlaces) / 4;
    for (int id : {1, 2, 3, 4}) {
        const GemMeta& gem = tables.GetGem(id);
        AddValueFromEquip(of, gem.k1, static_cast<float>(gem.v1 * gemsOfAKind));
    }
    return {static_cast<double>(of.hpMax),
            static_cast<double>(of.attack),
            static_cast<double>(of.weapon),
            static_cast<double>(of.defense),
            of.attackSpeed,
            of.critical,
            of.criticalEffect};
}

Simulation::Simulation(const Tables& tables, const PassGrids& grids)
    : tables(tables), grids(grids) {
    constexpr int accounts = 30;
    Dice chance(1);
    for (int level = 1; level <= 30; ++level) {
        Strength& average = averages[level];
        for (int i = 0; i < accounts; ++i) {
            const Strength one = Account(level, chance);
            for (double Strength::*part :
                 {&Strength::health, &Strength::attack, &Strength::weapon, &Strength::defence,
                  &Strength::haste, &Strength::critical, &Strength::wound})
                average.*part += one.*part / accounts;
        }
    }
}
