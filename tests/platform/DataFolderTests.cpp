#include <doctest/doctest.h>

#include "engine/core/Storage.h"
#include "game/platform/DataFolder.h"
#include "game/platform/SimulatedHostApp.h"
#include "tests/TestFolder.h"

static std::string StoredAccount(const std::filesystem::path& folder) {
    return Storage(folder, Logger()).GetString(SimulatedHostApp::accountKey);
}

TEST_CASE("players keep their account when its folder moves, and have one for each server") {
    const TestFolder folder;
    const auto system = folder.path / "system", saves = folder.path / "game/saves";
    const auto prepareFolder = [&](const char* key) {
        return PrepareDataFolder(system, key, saves);
    };
    const auto setAccount = [](const std::filesystem::path& folder, const char* name) {
        Storage(folder, Logger()).SetString(SimulatedHostApp::accountKey, name);
    };
    CHECK(StoredAccount(prepareFolder("other server")) == "");

    setAccount(saves, "ann");
    folder.Write("game/saves/photo", "picture");
    std::filesystem::create_directories(prepareFolder("key").string() + "-copy");
    const auto data = prepareFolder("key");
    CHECK(data.parent_path() == system);
    CHECK(StoredAccount(data) == "ann");
    CHECK(std::filesystem::exists(data / "photo"));

    // The folder is only copied once.
    std::filesystem::remove(data / "photo");
    CHECK(prepareFolder("key") == data);
    CHECK(!std::filesystem::exists(data / "photo"));

    setAccount(data, "bob");
    CHECK(prepareFolder("key") == saves);
    CHECK(StoredAccount(data) == "bob");
    std::filesystem::remove_all(saves);
    CHECK(prepareFolder("key") == data);
    CHECK(prepareFolder("other server") != data);
}
