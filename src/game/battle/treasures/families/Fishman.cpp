#include "game/battle/fighters/HitAreas.h"
#include "game/battle/treasures/Moments.h"

// Two friends: each of these strengthens the companion for good, and the holder while they stand
// together. The player boss has no friend: it is strong by itself.

static constexpr float together = 7.5f;

static Bonus BonusOf(std::int32_t id) {
    switch (id) {
        case FishmanFriend:
            return {.defense = 0.15f};
        case FishmanBath:
            return {.attackSpeed = 0.15f};
        case FishmanRun:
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
    if (!companion || !holder.Has(FishmanFriend)) return;
    const glm::vec3 way = companion->PublishedPlace() - holder.fighter.PublishedPlace();
    if (InDistance(way, together))
        holder.Give(id, BonusOf(id));
    else
        holder.TakeBack(id);
}

using enum Whose;
static constexpr Treasure rows[] = {
    {FishmanFriend, On::Gained, Share<FishmanFriend>, Players},
    {FishmanFriend, On::EachSecond, StandTogether<FishmanFriend>, Players},
    {FishmanBath, On::Gained, Share<FishmanBath>, Players},
    {FishmanBath, On::EachSecond, StandTogether<FishmanBath>, Players},
    {FishmanRun, On::Gained, Share<FishmanRun>, Players},
    {FishmanRun, On::EachSecond, StandTogether<FishmanRun>, Players},
    {FishmanDoctor, On::Gained, Share<FishmanDoctor>, Players},
    {FishmanDoctor, On::EachSecond, StandTogether<FishmanDoctor>, Players},
    {FishmanFriend, {}, {.defense = 0.1f}},
    {FishmanBath, {}, {.attackSpeed = 0.06f}},
    {FishmanRun, {}, {.speed = 0.3f}},
    {FishmanDoctor, {}, {.attack = 0.4f}}};
extern constinit const Family FishmanFamily = {rows};
