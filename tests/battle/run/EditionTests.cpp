#include <doctest/doctest.h>
#include <unistd.h>

#include <fstream>

#include "engine/core/Share.h"
#include "game/battle/run/Edition.h"

TEST_CASE("an edition follows what battles go by, and nothing else") {
    namespace fs = std::filesystem;
    const fs::path copy = fs::temp_directory_path() / ("edition" + std::to_string(getpid()));
    fs::create_directory(copy);
    fs::copy(ShareFolder() / "CSV", copy / "CSV", fs::copy_options::recursive);
    const Net::Edition before = EditionOf(copy);
    std::ofstream(copy / "Settings.txt") << "another server";
    std::ofstream(copy / "CSV/Sensi-Main.csv", std::ios::app) << "\nanother word";
    CHECK(EditionOf(copy) == before);
    std::ofstream(copy / "CSV/Gem-Main.csv", std::ios::app) << " ";
    CHECK(EditionOf(copy).content != before.content);
    CHECK(EditionOf(copy).build == before.build);
    fs::remove_all(copy);
}
