#pragma once

// What joins the parts of an emoji, or chooses its look. Nobody sees it behind anything else.
constexpr bool JoinsEmoji(char32_t character) {
    constexpr char32_t joiner = 0x200d;
    return character == joiner || (0xfe00 <= character && character <= 0xfe0f);
}
