#include <doctest/doctest.h>

#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Treasures.h"
#include "game/battle/run/RunEnding.h"
#include "game/battle/run/stories/StorySeasonRank.h"
#include "simulation/SimBattle.h"

namespace {

// A single player in a duel with another player's boss. No fighter moves or attacks by itself.
struct RankedDuel {
    explicit RankedDuel(StructUserRaw boss = {.profile = {.user = 9}})
        : host(ModeType::HOSTSTORY, 1, SetupOf(std::move(boss))) {
        host.JoinBattle({});
        Play(0.1);
        Scene().fighters.isBotControlled = true;
    }
    static SimOptions SetupOf(StructUserRaw boss) {
        return {.boss = SimOptions::SimPlayer{std::move(boss)},
                .story = 2,
                .bots = false,
                .killsEnemies = false};
    }

    BattleScene& Scene() const { return host.app.Get<BattleScene>(); }
    StorySeasonRank& Chapter() const { return *Scene().object.Find<StorySeasonRank>(); }
    TimedFight& Fight() const { return Chapter().fight; }
    ResultUIType Result() const { return Scene().data.info.resultClient; }
    const std::vector<std::int32_t>& Treasures() { return host.Me()->treasures.state.treasureList; }

    void Play(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60); ++frame) host.app.Frame();
    }
    void GoToBoss() {
        host.app.Get<BattleNetManager>().GoToRoom(1);
        Play(2);
        REQUIRE(Scene().fighters.HasLiveEnemy());
        Scene().fighters.listEnemy[0]->object.SetActive(false);  // so that the boss attacks nobody
    }

    SimPeer host;
};

}  // namespace

TEST_CASE("each chest of a ranked duel gives all treasures of one out of three families") {
    RankedDuel duel;
    const auto first = duel.Fight().OfferOf(0), second = duel.Fight().OfferOf(1);
    REQUIRE(first.size() == 3);
    REQUIRE(second.size() == 3);
    duel.Fight().Choose(0, second[0]);  // ignored, because this family is in the other chest
    duel.Fight().Choose(0, first[1]);
    duel.Fight().Choose(0, first[2]);  // ignored, because the chest is already empty
    duel.Play(0.2);
    const int id = BattleTables().GetTreasureByTag(first[1], 1)->id;
    CHECK(duel.Treasures() == std::vector{id, id + 1, id + 2, id + 3});
    CHECK(duel.Fight().OfferOf(0).empty());
    CHECK(duel.Fight().OfferOf(1) == second);

    duel.Fight().Choose(1, second[0]);
    const int other = BattleTables().GetTreasureByTag(second[0], 1)->id;
    CHECK(duel.Chapter().MakeReport().treasure == std::to_string(id) + "+" + std::to_string(other));
}

TEST_CASE("a player who defeats the boss in time wins the ranked duel") {
    RankedDuel duel;
    duel.GoToBoss();
    Character& boss = *duel.Scene().fighters.listEnemy[0];
    OnHitReaction({*duel.host.Me(), boss, AttackType::NORMAL});
    duel.Play(87);
    CHECK(duel.Scene().toast.Get() == BattleToast{"00:31", false});
    duel.Play(1);
    CHECK(duel.Scene().toast.Get() == BattleToast{"00:30", true});

    boss.TakeDamage(boss.hpState.Get().hp, duel.host.Me()->net.Id());
    duel.Play(0.9);
    CHECK(duel.Result() == ResultUIType::NONE);
    duel.Play(0.2);
    CHECK(duel.Result() == ResultUIType::WINRANK);
    CHECK(duel.Chapter().hasWon);
    const ResultStateReq state = duel.Chapter().MakeReport();
    CHECK(state.boss == "True+1");
    CHECK(state.time == "91");
    duel.Play(40);
    CHECK(!duel.host.Me()->IsDead());  // the countdown has stopped, so the player does not lose
}

TEST_CASE("a ranked duel is lost when the time is up, and the result is shown after the report") {
    RankedDuel duel;
    duel.GoToBoss();
    duel.Scene().ending.holdsResult = true;
    duel.Play(117);
    CHECK(!duel.host.Me()->IsDead());
    duel.Play(1);
    CHECK(duel.host.Me()->IsDead());
    int ended = 0;
    duel.Chapter().ended.Listen(duel.host.app, [&] { ++ended; });
    duel.Play(5);
    CHECK(ended == 1);
    CHECK(!duel.Chapter().hasWon);
    CHECK(duel.Result() == ResultUIType::NONE);
    duel.Scene().ending.GetResult();
    CHECK(duel.Result() == ResultUIType::LOSERANK);
    CHECK(duel.host.failures == "");
}

TEST_CASE("a player boss ignores items, gems and treasures that no longer exist") {
    StructUserRaw boss{.profile = {.user = 9}};
    for (const ItemType type : {ItemType::TOP, ItemType::WEAPON, ItemType::PET, ItemType::MOUNT})
        boss.item.push_back({.itemId = 9999, .type = type, .position = int(type), .gems = {9999}});
    boss.pvpEnhanceTreasures = {{9999}};
    RankedDuel duel(boss);
    duel.GoToBoss();
    CHECK(duel.Scene().fighters.listEnemy[0]->hpState.Get().hp > 0);
    CHECK(duel.host.failures == "");
}
