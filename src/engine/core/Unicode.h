#pragma once
#include <span>
#include <string>
#include <string_view>

// All texts are stored as UTF-8. These functions convert them to Unicode characters and back.
std::u32string DecodeUtf8(std::string_view text);
std::string EncodeUtf8(std::u32string_view text);
char32_t RemoveFirstCharacter(std::string_view& text);

// A range of Unicode characters, including `first` and `last`. GetDisplayableRanges covers the
// characters that players may use in texts: Latin, Greek, Cyrillic, Chinese, Japanese and Korean,
// symbols and emoji.
struct CharacterRange {
    char32_t first, last;
};
std::span<const CharacterRange> GetDisplayableRanges();
bool IsDisplayableCharacter(char32_t character);

// Returns whether a character is invisible but disturbs the text around it, such as direction
// marks, line separators and control characters, including the line feed.
bool IsInvisibleCharacter(char32_t character);

// Returns whether a text would look empty on the screen: it contains only spaces, invisible
// characters, and marks that are only visible together with another character.
bool IsBlank(std::string_view text);

// Cleans up the name of a player or guild. Removes spaces at both ends, tone marks, keycap frames,
// variation selectors, and emoji joiners that are not next to an emoji. Inside the name, all
// unusual spaces that have a width are replaced by the same wide one. Other invisible characters,
// such as direction marks and tabs, stay there.
std::string NormalizeName(std::string_view name);
