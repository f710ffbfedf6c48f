#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <variant>

#include "engine/core/Logger.h"

// Small values that outlast the app: texts and whole numbers by their key. A change is on disk when
// the call returns. A broken file is set aside with a line in the log, and the store starts empty.
class Storage {
public:
    Storage(const std::filesystem::path& folder, const Logger& log);

    std::string GetString(std::string_view key) const;  // empty without one
    std::int32_t GetInt(std::string_view key, std::int32_t defaultValue) const;
    void SetString(std::string_view key, std::string value);
    void SetInt(std::string_view key, std::int32_t value);
    // What `change` sets goes to disk at once: each way there takes some milliseconds.
    void Together(const std::function<void()>& change);
    bool HasKey(std::string_view key) const;
    void DeleteKey(std::string_view key);

private:
    using Value = std::variant<std::int32_t, std::string>;

    void Set(std::string_view key, Value value);
    void Save();

    const std::filesystem::path file;
    const Logger& log;
    std::map<std::string, Value, std::less<>> values;
    bool isWaiting = false, isDirty = false;  // for the other changes of Together
};
