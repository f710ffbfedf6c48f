#include "game/battle/fighters/HitAreas.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

// Two friends: each of these strengthens the companion for good, and the holder while they stand
// together. The player boss has no friend: it is strong by itself.

static constexpr float together = 7.5f;

static Bonus BonusOf(std::int32_t id) {
    switch (id) {
        case 94:
            return {.defense = 0.15f};
        case 95:
            return {.attackSpeed = 0.15f};
        case 96:
            return {.speed = 0.15f};
        default:
            return {.attack = 0.15f};
    }
}

// The companion may be away when it is gained.
template <std::int32_t id>
static void Share(Treasures& holder, Occasion&) {
    static constexpr std::uint64_t ofFriend = 1;  // who returns has another network id
    if (Player* companion = holder.Companion())
        companion->bonuses.Set({Source::Treasure, id, ofFriend}, BonusOf(id));
}

template <std::int32_t id>
static void StandTogether(Treasures& holder, Occasion& moment) {
    Share<id>(holder, moment);
    const Player* companion = holder.Companion();
    if (!companion || !holder.Has(94)) return;
    const glm::vec3 way = companion->PublishedPlace() - holder.fighter.PublishedPlace();
    if (InDistance(way, together))
        holder.Give(id, BonusOf(id));
    else
        holder.TakeBack(id);
}

using enum Whose;
static constexpr Treasure rows[] = {{94, On::Gained, Share<94>, Players},
                                    {94, On::EachSecond, StandTogether<94>, Players},
                                    {95, On::Gained, Share<95>, Players},
                                    {95, On::EachSecond, StandTogether<95>, Players},
                                    {96, On::Gained, Share<96>, Players},
                                    {96, On::EachSecond, StandTogether<96>, Players},
                                    {97, On::Gained, Share<97>, Players},
                                    {97, On::EachSecond, StandTogether<97>, Players},
                                    {94, {}, {.defense = 0.1f}},
                                    {95, {}, {.attackSpeed = 0.06f}},
                                    {96, {}, {.speed = 0.3f}},
                                    {97, {}, {.attack = 0.4f}}};
constinit const Family fishman = rows;
