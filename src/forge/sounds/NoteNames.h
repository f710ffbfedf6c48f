#pragma once
#include <string_view>

// Names of piano keys in text files, such as c4, f#5 (f sharp) and bb3 (b flat).
bool IsNoteName(std::string_view word);
int ParseNoteName(std::string_view word);  // 60 for c4, the middle C; throws ContentError
