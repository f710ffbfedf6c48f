#include <doctest/doctest.h>

#include "engine/core/Pools.h"
#include "engine/core/Transform.h"

TEST_CASE("an object pool takes objects back after their lifetime, and reuses them") {
    App app;
    auto& pools = app.ProvideIn<GameObjectPoolManager>(app.root.AddChild("scene"));
    int createdCount = 0;
    auto& sparks = pools.CreatGameObjectPool<Pool>("Spark");
    sparks.addPrefabComponents = [&](Object& copy) {
        copy.Add<Transform>();
        ++createdCount;
    };
    const auto runFor = [&](double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60); ++frame) app.RunFrame();
    };

    CHECK(!sparks.Get({}, -1));
    CHECK(!pools.GetGameObject("Smoke", {}, 1));
    Object& first = *pools.GetGameObject("Spark", {1, 2, 3}, 1);
    CHECK(first.Find<Transform>()->position == glm::vec3(1, 2, 3));
    runFor(0.5);
    sparks.Remove(first);
    sparks.Remove(first);  // removing an object twice returns it to the pool only once
    CHECK(!first.IsActive());

    CHECK(sparks.Get({}, 2) == &first);
    runFor(1);  // the timer of the first use would end now; it must not end the second use
    CHECK(first.IsActive());
    CHECK(sparks.Get({}, 0) != &first);
    runFor(1.1);
    CHECK(!first.IsActive());
    CHECK(sparks.Get({}, 0) == &first);
    runFor(5);
    CHECK(first.IsActive());
    CHECK(createdCount == 2);

    std::vector<WeakRef<Object>> copies;
    for (int i = 0; i < 12; ++i) copies.push_back(sparks.Get({}, 0));
    for (const WeakRef<Object>& copy : copies) sparks.Remove(*copy);
    runFor(0.1);
    CHECK(std::ranges::count_if(copies, [](const auto& copy) { return bool(copy); }) == 11);

    struct OtherPool : Pool {};
    CHECK_THROWS(pools.CreatGameObjectPool<OtherPool>("Spark"));
    pools.Destroy();
    runFor(0.1);
    CHECK(std::ranges::none_of(copies, [](const auto& copy) { return bool(copy); }));
    CHECK(!pools.GetGameObject("Spark", {}, 0));
}
