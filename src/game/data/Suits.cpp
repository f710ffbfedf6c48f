#include "game/data/Suits.h"

static constexpr Suit legendSuits[] = {
    //                                  head top bottom weapon jewelry ring pet mount
    {"残月女神套装", 1, 200, 201, {17, 17, 17, 17, 0, 0, 17, 0}},
    {"女武神套装", 2, 201, 202, {14, 14, 14, 14, 0, 0, 0, 14}},
    {"黑骑士套装", 3, 202, 203, {16, 16, 16, 16, 0, 0, 0, 16}},
    {"歌者套装", 4, 203, 204, {19, 19, 19, 19, 19, 0, 0, 0}},
    {"旧王套装", 5, 204, 218, {22, 22, 22, 22, 0, 22, 0, 0}},
    {"初火套装", 6, 205, 219, {25, 25, 25, 25, 0, 0, 25, 0}},
};

static constexpr Suit normalSuits[] = {
    {"龙骑士套装", 0, 0, 205, {6, 6, 6, 6, 0, 0, 0, 0}},
    {"守望者套装", 0, 0, 206, {3, 3, 3, 3, 0, 0, 0, 0}},
    {"浪士套装", 0, 0, 207, {9, 9, 9, 9, 9, 0, 0, 0}},
    {"恶魔套装", 0, 0, 208, {10, 10, 10, 10, 0, 0, 0, 0}},
    {"星界旅者套装", 0, 0, 209, {13, 13, 13, 13, 0, 13, 0, 0}},
    {"先知套装", 0, 0, 210, {7, 7, 0, 7, 0, 7, 0, 0}},
    {"黯影套装", 0, 0, 211, {20, 20, 20, 20, 0, 20, 0, 0}},
    {"守卫套装", 0, 0, 220, {24, 24, 24, 24, 0, 0, 0, 0}},
    {"咸鱼套装", 0, 0, 212, {8, 8, 8, 5, 0, 0, 0, 0}},
    {"雷维套装", 0, 0, 213, {15, 15, 15, 15, 0, 0, 0, 0}},
    {"奈姬套装", 0, 0, 214, {0, 0, 0, 2, 0, 0, 0, 0}},
    {"巫师套装", 0, 0, 215, {5, 5, 0, 0, 5, 0, 0, 0}},
    {"龙牙套装", 0, 0, 216, {4, 4, 4, 4, 0, 0, 0, 0}},
    {"初始套装", 0, 0, 217, {0, 1, 1, 1, 0, 0, 0, 0}},
};

std::span<const Suit> LegendSuits() { return legendSuits; }
std::span<const Suit> NormalSuits() { return normalSuits; }

bool Suit::Has(const LookItem& piece) const {
    return piece.id > 0 && pieces.at(static_cast<std::size_t>(piece.typeItem)) == piece.id;
}

std::vector<LookItem> Suit::Items() const {
    std::vector<LookItem> items;
    for (int type = 0; type < slots; ++type)
        if (pieces[type]) items.push_back({.id = pieces[type], .typeItem = ItemType(type)});
    return items;
}
