#include <doctest/doctest.h>

#include <set>

#include "tests/enemies/Arena.h"

namespace {

// Who wears that weapon and a few pieces of a suit, as its record was kept.
Setup::Guest Recorded(std::int32_t weapon, std::vector<std::int32_t> treasures = {}) {
    Setup::Guest guest = Setup::Plain(9);
    guest.user.profile.medal = 775;
    const auto wear = [&](ItemType type, std::int32_t id) {
        const auto place = static_cast<std::int32_t>(type);
        guest.user.item.push_back({.itemId = id, .count = 400, .type = type, .position = place});
    };
    if (weapon != 0) wear(ItemType::WEAPON, weapon);
    for (const std::int32_t id : treasures) guest.user.pvpEnhanceTreasures.push_back({id});
    return guest;
}

}  // namespace

TEST_CASE("a recorded player fights two others with its own weapon, or with bare hands") {
    const struct {
        std::int32_t weapon;
        const char* attacks;
    } cases[] = {{17, "Normal Critical"},  // a sword, a staff, two blades, none, one that is gone
                 {19, "StaffNormal StaffCritical"},
                 {25, "Normal Critical"},
                 {0, "Normal Critical"},
                 {9999, "Normal Critical"}};
    for (const auto& [weapon, attacks] : cases) {
        CAPTURE(weapon);
        Battle battle({.delay = 0.05}, 1,
                      {.boss = Recorded(weapon), .map = 1, .bots = false, .truce = false});
        for (int userId : {1, 2}) battle.Join(userId);
        const auto& data = battle.server.app.Get<BattleData>();
        battle.Run(1);
        battle.server.app.Get<BattleNetManager>().MoveOn(
            static_cast<int>(data.info.listPassID.size()) - 1);
        battle.Run(3);
        auto& scene = battle.server.app.Get<BattleScene>();
        REQUIRE(scene.listEnemy.size() == 1);
        auto& boss = static_cast<Enemy&>(*scene.listEnemy[0]);
        std::set<std::string> seen;
        battle.RunUntil(
            [&] {
                if (const Skill* skill = boss.brain.Current()) seen.insert(skill->name);
                scene.P1->Heal(100000, 0);
                scene.P2->Heal(100000, 0);
                return seen.size() > 1;
            },
            60);
        std::string all;
        for (const std::string& skill : seen) all = skill + (all.empty() ? "" : " ") + all;
        CHECK(all == attacks);
        const std::int32_t full = scene.P1->attribute.final.hpMax;
        battle.RunUntil(
            [&] { return scene.P1->hpState.Get().hp + scene.P2->hpState.Get().hp < 2 * full; }, 20);
        CHECK(scene.P1->hpState.Get().hp + scene.P2->hpState.Get().hp < 2 * full);
        boss.Take(boss.hpState.Get().hp, scene.P1->net.Id());
        battle.Run(1);
        CHECK(!scene.HasLiveEnemy());
        CHECK(battle.Difference() == "");
        CHECK(battle.clients[0].failures == "");
    }
}
