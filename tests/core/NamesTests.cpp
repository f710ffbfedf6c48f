#include <doctest/doctest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>

#include "tests/SourceFolder.h"

namespace fs = std::filesystem;

// Returns the names of most top-level types in a file, but none from an anonymous namespace.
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

// If two types have the same name, the linker may silently use the functions of one for both, which
// can corrupt memory.
TEST_CASE("no two types in the sources have the same name") {
    std::map<std::string, fs::path> filesByType;
    for (const auto& entry : fs::recursive_directory_iterator(SourceFolder() / "src")) {
        const fs::path& file = entry.path();
        if (!entry.is_regular_file() || file.parent_path().filename() == "apps") continue;
        for (const std::string& type : TypesIn(file)) {
            const auto [owner, isNew] = filesByType.emplace(type, file);
            CAPTURE(type);
            if (!isNew) CHECK(owner->second.string() == file.string());
        }
    }
    CHECK(filesByType.size() > 100);
}
