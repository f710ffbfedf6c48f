#include <doctest/doctest.h>

#include "server/SaveFile.h"
#include "tests/TestFolder.h"

TEST_CASE("a stored game takes the steps that it lacks, and keeps what it has") {
    const TestFolder folder;
    const std::string path = folder.path / "game.db";
    const auto version = [](SaveFile& file) { return *file.Find<int>("PRAGMA user_version"); };
    int latest = 0;
    {
        SaveFile file(path);
        latest = version(file);
        // As it was before tables had versions.
        for (const char* undo :
             {"DROP VIEW standing", "DROP INDEX bySettledMedal", "DROP INDEX bySettledScore",
              "ALTER TABLE player DROP COLUMN settledMedal",
              "ALTER TABLE player DROP COLUMN settledScore", "DROP INDEX messagesById"})
            file.Do(undo);
        file.Do("INSERT INTO setting VALUES ('clock', 7)");
        file.Do("PRAGMA user_version = 0");
        file.Commit();
    }
    {
        SaveFile file(path);
        CHECK(version(file) == latest);
        CHECK(file.Find<int>("SELECT value FROM setting WHERE name = 'clock'") == 7);
        CHECK(file.Find<int>("SELECT 1 FROM sqlite_schema WHERE name = 'messagesById'"));
        file.Do("PRAGMA user_version = 999");
        file.Commit();
    }
    CHECK_THROWS_WITH(SaveFile{path}, doctest::Contains("newer"));
}
