#include <doctest/doctest.h>

#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Damage.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Treasures.h"
#include "game/battle/run/BattleNetManager.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/RunEnding.h"
#include "game/battle/run/stories/StorySeasonRank.h"
#include "game/battle/setup/BattleData.h"
#include "game/battle/setup/BattleKind.h"
#include "game/data/Tables.h"
#include "game/data/TreasureRows.h"
#include "simulation/SimBattle.h"

namespace {

// A duel between a player, who stands still, and a boss that has another player's equipment.
struct RankedDuel {
    explicit RankedDuel(StructUserRaw boss = {.profile = {.user = 9}})
        : host(ModeType::HOSTSTORY, 1, MakeOptions(std::move(boss))) {
        host.JoinBattle({});
        Play(0.1);
    }
    static SimOptions MakeOptions(StructUserRaw boss) {
        return {.boss = SimOptions::SimPlayer{std::move(boss)},
                .story = 2,
                .usesBots = false,
                .killsEnemies = false};
    }

    BattleScene& GetScene() const { return host.app.Get<BattleScene>(); }
    StorySeasonRank& GetStory() const { return *GetScene().object.Find<StorySeasonRank>(); }
    TimedFight& GetTimedFight() const { return GetStory().fight; }
    ResultUIType GetResult() const { return GetScene().data.info.resultClient; }
    const std::vector<std::int32_t>& GetTreasures() {
        return host.Me()->treasures.state.treasureList;
    }

    void Play(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60); ++frame) host.app.RunFrame();
    }
    void GoToBoss() {
        host.app.Get<BattleNetManager>().GoToRoom(1);
        Play(2);
        REQUIRE(GetScene().fighters.HasLiveEnemy());
        // The boss must attack nobody.
        GetScene().fighters.listEnemy[0]->object.SetActive(false);
    }

    SimPeer host;
};

}  // namespace

TEST_CASE(
    "in a ranked duel, players choose one of three treasures from each chest, and get all tiers of "
    "it at once") {
    RankedDuel duel;
    const auto firstOffer = duel.GetTimedFight().GetChestOffer(0),
               secondOffer = duel.GetTimedFight().GetChestOffer(1);
    REQUIRE(firstOffer.size() == 3);
    REQUIRE(secondOffer.size() == 3);
    // Ignored: only the second chest offers these treasures, not the first one.
    duel.GetTimedFight().ChooseTreasureFamily(0, secondOffer[0]);
    duel.GetTimedFight().ChooseTreasureFamily(0, firstOffer[1]);
    // Ignored, because the chest is already empty.
    duel.GetTimedFight().ChooseTreasureFamily(0, firstOffer[2]);
    duel.Play(0.2);
    const int id = GetBattleTables().GetTreasureByTag(firstOffer[1], 1)->id;
    CHECK(duel.GetTreasures() == std::vector{id, id + 1, id + 2, id + 3});
    CHECK(duel.GetTimedFight().GetChestOffer(0).empty());
    CHECK(duel.GetTimedFight().GetChestOffer(1) == secondOffer);

    duel.GetTimedFight().ChooseTreasureFamily(1, secondOffer[0]);
    const int secondId = GetBattleTables().GetTreasureByTag(secondOffer[0], 1)->id;
    CHECK(duel.GetStory().MakeResultRequest().treasure ==
          std::to_string(id) + "+" + std::to_string(secondId));
}

TEST_CASE(
    "a player wins a ranked duel by defeating the boss that copies the opponent within the time "
    "limit") {
    RankedDuel duel;
    duel.GoToBoss();
    Character& boss = *duel.GetScene().fighters.listEnemy[0];
    OnHitReaction({*duel.host.Me(), boss, AttackType::NORMAL});
    duel.Play(87);
    CHECK(duel.GetScene().toast.Get() == BattleToast{"00:31", false});
    duel.Play(1);
    CHECK(duel.GetScene().toast.Get() == BattleToast{"00:30", true});

    boss.TakeDamage(boss.hpState.Get().hp, duel.host.Me()->net.Id());
    duel.Play(0.9);
    CHECK(duel.GetResult() == ResultUIType::NONE);
    duel.Play(0.2);
    CHECK(duel.GetResult() == ResultUIType::WINRANK);
    CHECK(duel.GetStory().hasWon);
    const ResultStateReq report = duel.GetStory().MakeResultRequest();
    CHECK(report.boss == "True+1");
    CHECK(report.time == "91");
    duel.Play(40);
    CHECK(!duel.host.Me()->IsDead());  // the countdown has stopped, so the player does not lose
}

TEST_CASE(
    "a ranked duel that is not won in time is lost, and the result is shown after the game server "
    "has received it") {
    RankedDuel duel;
    duel.GoToBoss();
    duel.GetScene().runEnding.isResultDelayed = true;
    duel.Play(117);
    CHECK(!duel.host.Me()->IsDead());
    duel.Play(1);
    CHECK(duel.host.Me()->IsDead());
    int endCount = 0;
    duel.GetStory().fightEnded.Listen(duel.host.app, [&] { ++endCount; });
    duel.Play(5);
    CHECK(endCount == 1);
    CHECK(!duel.GetStory().hasWon);
    CHECK(duel.GetResult() == ResultUIType::NONE);
    duel.GetScene().runEnding.GetResult();
    CHECK(duel.GetResult() == ResultUIType::LOSERANK);
    CHECK(duel.host.errorLog == "");
}

TEST_CASE("a boss that copies a player ignores items, gems and treasures that no longer exist") {
    StructUserRaw boss{.profile = {.user = 9}};
    for (const ItemType type : {ItemType::TOP, ItemType::WEAPON, ItemType::PET, ItemType::MOUNT})
        boss.item.push_back({.itemId = 9999, .type = type, .position = int(type), .gems = {9999}});
    boss.pvpEnhanceTreasures = {{9999}};
    RankedDuel duel(boss);
    duel.GoToBoss();
    CHECK(duel.GetScene().fighters.listEnemy[0]->hpState.Get().hp > 0);
    CHECK(duel.host.errorLog == "");
}
