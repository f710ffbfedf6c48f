#include <doctest/doctest.h>
#include <unistd.h>

#include <cstring>
#include <fstream>

#include "engine/core/Files.h"
#include "engine/core/ResourceFolder.h"
#include "game/battle/run/ProtocolVersion.h"

TEST_CASE("the protocol version changes only if content that affects battles changes") {
    namespace fs = std::filesystem;
    const fs::path contentCopy = fs::temp_directory_path() / ("edition" + std::to_string(getpid()));
    fs::create_directory(contentCopy);
    fs::copy(ResourceFolder() / "CSV", contentCopy / "CSV", fs::copy_options::recursive);
    std::string machines = GetFileContent(ResourceFolder() / "Machines.txt");
    const auto replaceText = [&](const char* oldText, const char* newText) {
        machines.replace(machines.find(oldText), std::strlen(oldText), newText);
        std::ofstream(contentCopy / "Machines.txt") << machines;
    };
    replaceText("", "");
    const Net::ProtocolVersion before = ComputeProtocolVersion(contentCopy);
    replaceText("# ---- map 1", "# ---- the first map");
    replaceText("ChangeSlashColor 8A7BB8", "ChangeSlashColor 8A7BB9");
    replaceText("sounds dark15 dark12 at 1\n", "sounds dark12 at 2\n");
    replaceText("leaves PoisonPool\n", "");
    replaceText("ArrowDragon looks ArrowMeteor", "ArrowDragon");
    replaceText("at .05 AnimAudioPlay 0", "at .07 AnimAudioPlay 1");
    std::ofstream(contentCopy / "Settings.txt") << "another server";
    std::ofstream(contentCopy / "CSV/Sensi-Main.csv", std::ios::app) << "\nanother word";
    CHECK(ComputeProtocolVersion(contentCopy) == before);
    std::ofstream(contentCopy / "CSV/Gem-Main.csv", std::ios::app) << " ";
    CHECK(ComputeProtocolVersion(contentCopy).content != before.content);
    CHECK(ComputeProtocolVersion(contentCopy).buildVersion == before.buildVersion);
    for (const auto& [oldText, newText] : {std::pair("reach 7", "reach 8"),
                                           {"at .2 Damage 1", "at .3 Damage 1"},
                                           {"looks ArrowNinja", "looks ArrowNinja aimed"}}) {
        const Net::ProtocolVersion previous = ComputeProtocolVersion(contentCopy);
        replaceText(oldText, newText);
        CHECK_MESSAGE(ComputeProtocolVersion(contentCopy).content != previous.content,
                      std::string(newText));
    }
    fs::remove_all(contentCopy);
}
