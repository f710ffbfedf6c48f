#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "engine/screen/canvas/TextStyle.h"

constexpr char32_t picturePlaceholder = 0xfffc;  // marks the place of an image in a text

struct StyledText {  // a text without tags, and the style of each character
    std::u32string characters;
    std::vector<std::uint16_t> styleIndexes;  // for each character: the index of its style
    std::vector<TextStyle> styles;
};

// Reads a text with these tags: color, size (pixels or %), b, br, align, line-height, rainb, link,
// sprite. Unknown tags are shown as normal text.
StyledText ParseMarkup(std::string_view text, const TextStyle& baseStyle);
StyledText ToStyledText(std::string_view text, const TextStyle& baseStyle);

// Makes a text that a player has written safe for use in markup: its tags are shown but not
// interpreted.
std::string EscapeMarkup(std::string text);

// Returns whether a character forms one symbol with the characters before it, as skin tones and
// joined emoji do.
bool ExtendsGrapheme(std::u32string_view text, std::size_t index);
