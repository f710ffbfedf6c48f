#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>

#include "tests/SourceFolder.h"

namespace fs = std::filesystem;

// The types that a file shows to others, or would if anyone looked.
static std::vector<std::string> TypesIn(const fs::path& file) {
    static const std::regex type("(struct|class|enum class) (\\w+)( final)?( :.*)? \\{.*");
    std::vector<std::string> types;
    std::ifstream lines(file);
    bool isHidden = false;
    std::smatch match;
    for (std::string line; std::getline(lines, line);) {
        if (line == "namespace {") isHidden = true;
        if (line == "}  // namespace") isHidden = false;
        if (!isHidden && std::regex_match(line, match, type)) types.push_back(match[2]);
    }
    return types;
}

// The linker takes the functions of one for those of the other, and memory breaks without a word.
TEST_CASE("no two types that one program may have share a name") {
    std::map<std::string, fs::path> owners;
    for (const auto& entry : fs::recursive_directory_iterator(SourceFolder() / "src")) {
        const fs::path& file = entry.path();
        if (!entry.is_regular_file() || file.parent_path().filename() == "apps") continue;
        for (const std::string& type : TypesIn(file)) {
            const auto [owner, isNew] = owners.emplace(type, file);
            CAPTURE(type);
            if (!isNew) CHECK(owner->second.string() == file.string());
        }
    }
    CHECK(owners.size() > 100);
}
