#pragma once
#include <array>
#include <cstdint>

// Colours and styles that players can choose for their avatar, in the order in which the editor
// shows them. An avatar stores a colour as its position in these lists, counted from 1, and a style
// as its id.
struct ChangeLookData {
    static constexpr std::array skinColor = {"FFF2EB", "FFEBE0", "FFE7E4", "FFE5D6", "FFE2D1",
                                             "FEDDCA", "FFD6BF", "FFCEB2", "E19F79"};
    static constexpr std::array hairColor = {"DCDDDE", "797979", "EEE1B5", "E0D4C6",
                                             "BBD4E0", "C3D4CD", "ECD0D5", "DEDEE7"};
    static constexpr std::array eyeColor = {"80AEC3", "CFCFCF", "939393", "CBB4A2",
                                            "94C8BB", "EEE1B5", "FFC0C0", "CFCFF8"};
    static constexpr std::array<std::int32_t, 9> hair = {1, 4, 2, 8, 6, 3, 5, 9, 7};
    static constexpr std::array<std::int32_t, 9> eye = {1, 4, 5, 8, 2, 6, 7, 9, 3};
};
