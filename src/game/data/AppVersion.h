#pragma once
#include <charconv>
#include <cstdint>
#include <optional>
#include <string_view>

// The version of this release. Players with the previous one use the new game server, too, often
// for days. If it does not understand their requests any more, or if prices have changed, also set
// OldestVersion in content/Settings.txt to this version.
inline constexpr std::string_view appVersion = "1.7.0";

// Converts a version such as 1.2.3 to a number such as 10203, the form in which versions are
// compared and clients send theirs. Missing parts count as 0, a fourth part is ignored. Returns
// nothing if a part is not a number.
inline std::optional<std::int32_t> VersionToInt(std::string_view version) {
    std::int32_t result = 0;
    for (const std::int32_t weight : {10000, 100, 1}) {
        if (version.empty()) break;
        const std::string_view part = version.substr(0, version.find('.'));
        std::int32_t number = 0;
        const auto [end, error] = std::from_chars(part.data(), part.data() + part.size(), number);
        if (error != std::errc() || end != part.data() + part.size()) return {};
        result += number * weight;
        version.remove_prefix(std::min(part.size() + 1, version.size()));
    }
    return result;
}

inline std::int32_t GetVersion() { return *VersionToInt(appVersion); }
