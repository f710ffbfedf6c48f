#pragma once
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

// A temporary folder that is deleted together with this object.
struct TestFolder {
    TestFolder() { std::filesystem::create_directories(path); }
    ~TestFolder() { std::filesystem::remove_all(path); }
    TestFolder(const TestFolder&) = delete;

    std::filesystem::path Write(const std::string& name, const std::string& text) const {
        std::ofstream(path / name, std::ios::binary) << text;
        return path / name;
    }

    static inline int createdFolderCount = 0;
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() /
        ("test-" + std::to_string(getpid()) + "-" + std::to_string(++createdFolderCount));
};
