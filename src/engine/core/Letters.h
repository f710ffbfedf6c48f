#pragma once
#include <span>
#include <string>
#include <string_view>

// Texts are UTF-8 everywhere; these give their single characters and put them together again.
std::u32string ToCharacters(std::string_view text);
std::string FromCharacters(std::u32string_view text);
char32_t TakeCharacter(std::string_view& text);  // the first, off its front

// The writing that our fonts cover: Latin, Chinese, Japanese and Korean, signs and emoji.
struct Letters {
    char32_t first, last;
};
std::span<const Letters> ShownLetters();
bool IsShown(char32_t character);

// Marks that nobody sees, and that turn or break the texts around them: of direction, of line ends,
// and controls, the line feed too.
bool IsHiddenMark(char32_t character);

// Whether there is nothing to see in a text: only spaces of any width, hidden marks, and what
// changes its neighbour.
bool IsBlank(std::string_view text);

// A name without what nobody sees of it: spaces around it, what joins no emoji, tone marks, and the
// frames that our letters have not. Spaces inside it that look alike are one and the same.
std::string VisibleName(std::string_view name);
