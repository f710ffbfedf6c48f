#pragma once

// Returns whether the character joins the parts of an emoji (zero-width joiner) or selects its
// appearance (variation selector). After other characters, both are invisible.
constexpr bool IsEmojiJoiner(char32_t character) {
    constexpr char32_t joiner = 0x200d;
    return character == joiner || (0xfe00 <= character && character <= 0xfe0f);
}
