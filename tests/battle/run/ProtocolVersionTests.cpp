#include <doctest/doctest.h>
#include <unistd.h>

#include <cstring>
#include <fstream>

#include "engine/core/Files.h"
#include "engine/core/ResourceFolder.h"
#include "game/battle/run/ProtocolVersion.h"

TEST_CASE("the protocol version changes only with content that affects battles") {
    namespace fs = std::filesystem;
    const fs::path copy = fs::temp_directory_path() / ("edition" + std::to_string(getpid()));
    fs::create_directory(copy);
    fs::copy(ResourceFolder() / "CSV", copy / "CSV", fs::copy_options::recursive);
    std::string machines = GetFileContent(ResourceFolder() / "Machines.txt");
    const auto tell = [&](const char* old, const char* now) {
        machines.replace(machines.find(old), std::strlen(old), now);
        std::ofstream(copy / "Machines.txt") << machines;
    };
    tell("", "");
    const Net::ProtocolVersion before = ComputeProtocolVersion(copy);
    tell("# ---- map 1", "# ---- the first map");
    tell("ChangeSlashColor 8A7BB8", "ChangeSlashColor 8A7BB9");
    tell("sounds dark15 dark12 at 1\n", "sounds dark12 at 2\n");
    tell("leaves PoisonPool\n", "");
    tell("ArrowDragon looks ArrowMeteor", "ArrowDragon");
    tell("at .05 AnimAudioPlay 0", "at .07 AnimAudioPlay 1");
    std::ofstream(copy / "Settings.txt") << "another server";
    std::ofstream(copy / "CSV/Sensi-Main.csv", std::ios::app) << "\nanother word";
    CHECK(ComputeProtocolVersion(copy) == before);
    std::ofstream(copy / "CSV/Gem-Main.csv", std::ios::app) << " ";
    CHECK(ComputeProtocolVersion(copy).content != before.content);
    CHECK(ComputeProtocolVersion(copy).build == before.build);
    for (const auto& [old, now] : {std::pair("reach 7", "reach 8"),
                                   {"at .2 Damage 1", "at .3 Damage 1"},
                                   {"looks ArrowNinja", "looks ArrowNinja aimed"}}) {
        const Net::ProtocolVersion next = ComputeProtocolVersion(copy);
        tell(old, now);
        CHECK_MESSAGE(ComputeProtocolVersion(copy).content != next.content, std::string(now));
    }
    fs::remove_all(copy);
}
