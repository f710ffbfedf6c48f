#include <doctest/doctest.h>

#include <algorithm>
#include <array>

#include "server/RandomSource.h"
#include "server/Ranking.h"

TEST_CASE("a ranking has the same order as a sorted list, and copies keep what they contain") {
    using Entry = Ranking::Entry;
    RandomSource random(1);
    const auto isSame = [](const Ranking& ranking, std::vector<Entry> entries) {
        std::ranges::sort(entries, [](const Entry& a, const Entry& b) {
            return std::pair(-a.score, a.id) < std::pair(-b.score, b.id);
        });
        bool isSame = ranking.Size() == std::ssize(entries);
        for (int i = 0; i < ranking.Size() && isSame; ++i)
            isSame = ranking[i] == entries[i] && ranking.CountBefore(entries[i]) == i;
        return isSame;
    };
    std::int32_t lastId = 0;
    // Few different scores, so that many are equal.
    const auto createEntry = [&] { return Entry{RandomBelow(300, random) - 100, ++lastId}; };
    std::vector<Entry> entries;
    for (int i = 0; i < 3'000; ++i) entries.push_back(createEntry());
    Ranking ranking(entries);
    CHECK(isSame(ranking, entries));
    // The ranking grows, becomes empty, and grows again.
    for (const int addPercent : {80, 0, 55}) {
        CAPTURE(addPercent);
        const Ranking copy = ranking;
        const std::vector<Entry> copiedEntries = entries;
        for (int i = 0; i < 10'000; ++i) {
            if (RandomBelow(100, random) < addPercent) {
                entries.push_back(createEntry());
                ranking.Add(entries.back());
            } else if (!entries.empty()) {
                std::swap(entries[RandomBelow(std::ssize(entries), random)], entries.back());
                ranking.Remove(entries.back());
                ranking.Remove(entries.back());  // has no effect
                entries.pop_back();
            }
        }
        CHECK(isSame(ranking, entries));
        CHECK(isSame(copy, copiedEntries));
    }
    CHECK(ranking.CountBefore({.score = -1'000, .id = 1}) == ranking.Size());
}

TEST_CASE("random entries of a ranking are chosen with equal chances and without repetition") {
    RandomSource random(1);
    std::vector<Ranking::Entry> entries;
    for (std::int32_t id = 0; id < 10; ++id) entries.push_back({.score = 100 - id, .id = id});
    const Ranking ranking(entries);
    constexpr int draws = 10'000;
    const std::array excludedIds{4, 9};
    std::array<std::array<int, 2>, 10> timesInPlace{};
    for (int draw = 0; draw < draws; ++draw) {
        const auto ids = PickRandomIds(ranking, 2, 8, 2, excludedIds, random);
        REQUIRE(ids.size() == 2);
        CHECK(ids[0] != ids[1]);
        for (int place = 0; place < 2; ++place) ++timesInPlace[ids[place]][place];
    }
    for (int id = 0; id < 10; ++id)
        for (const int times : timesInPlace[id]) {
            const bool canBeChosen = id >= 2 && id < 8 && id != 4;
            CHECK(times == doctest::Approx(canBeChosen ? draws / 5 : 0).epsilon(0.1));
        }
    auto all = PickRandomIds(ranking, 2, 8, 30, excludedIds, random);
    std::ranges::sort(all);
    CHECK(all == std::vector<std::int32_t>{2, 3, 5, 6, 7});
}
