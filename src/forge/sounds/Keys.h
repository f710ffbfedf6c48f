#pragma once
#include <string_view>

// The keys of a piano, as authors write them: c4, f#5, bb3.
bool IsKey(std::string_view word);
int KeyOf(std::string_view word);  // c4, the middle C, is 60; throws ContentError
