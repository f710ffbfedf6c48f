#include <doctest/doctest.h>

#include "game/ranks/Boards.h"
#include "game/ranks/PvpTreasures.h"
#include "game/ranks/SeasonalRankEnemies.h"

TEST_CASE("a boss's treasures come in order of their tiers, seven at most") {
    PvpTreasures treasures;
    const auto of = [](TreasureTag family, int tier) {
        return TreasureMeta{.id = 10 * int(family) + tier, .tag1 = family, .tag2 = tier};
    };
    treasures.Select(of(TreasureTag::FIRE, 2));
    CHECK(treasures.selected.Get().empty());
    for (int tier = 1; tier <= 4; ++tier) treasures.Select(of(TreasureTag::FIRE, tier));
    for (int tier = 1; tier <= 4; ++tier) treasures.Select(of(TreasureTag::CLOUD, tier));
    CHECK(treasures.selected.Get().size() == 7);
    CHECK(!treasures.IsSelected(of(TreasureTag::CLOUD, 4)));

    treasures.Unselect(of(TreasureTag::FIRE, 2));
    CHECK(treasures.IsSelected(of(TreasureTag::FIRE, 1)));
    CHECK(treasures.selected.Get().size() == 4);
}

TEST_CASE("the best meet opponents of about known strength") {
    CHECK(HasReachTop200(200));
    CHECK(!HasReachTop200(201));
    CHECK(HiddenScore(1234) == "1200+");
    const std::pair<int, const char*> equipment[] = {
        {999, "900+"}, {5999, "5000+"}, {6000, "6000+"}, {7500, "6000+"}};
    for (const auto& [score, shown] : equipment) CHECK(HiddenScoreEquip(score) == shown);
}

TEST_CASE("places on a board") {
    std::vector<pantheonData> players(4);
    for (int i = 0; i < 4; ++i) players[i].score = i < 3 ? 500 : 300;
    CHECK(PlacesOf(players, true) == std::vector{1, 1, 1, 4});
    CHECK(PlacesOf(players, false) == std::vector{1, 2, 3, 4});
    CHECK(PlaceText(12345) == "1W");
    CHECK(PlaceText(2500) == "2K");
    CHECK(PlaceText(1000) == "1000");
    CHECK(PlaceText(0) == "-");
    CHECK(BeatenText(1, 1000) == "超过 99.90% 的玩家");
    CHECK(BeatenText(1, 1) == "超过 0.00% 的玩家");
}
