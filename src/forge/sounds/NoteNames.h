#pragma once
#include <string_view>

// The keys of a piano, as authors write them: c4, f#5, bb3.
bool IsNoteName(std::string_view word);
int ParseNoteName(std::string_view word);  // c4, the middle C, is 60; throws ContentError
