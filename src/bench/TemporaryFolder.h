#pragma once
#include <unistd.h>

#include <filesystem>
#include <string>

// An empty folder that is deleted at the end of the benchmark.
struct TemporaryFolder {
    TemporaryFolder() { DeleteFiles(); }
    ~TemporaryFolder() { std::filesystem::remove_all(path); }
    void DeleteFiles() const {
        std::filesystem::remove_all(path);
        std::filesystem::create_directories(path);
    }
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("bench-" + std::to_string(getpid()));
};
