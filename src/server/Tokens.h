#pragma once
#include "server/SaveFile.h"

std::string RandomText();  // 32 digits that nobody can guess

// A player proves by a token who they are. Only its digest is kept, so nobody who reads the file
// can sign in with it. A player's oldest tokens end when there are too many.
std::string NewToken(SaveFile& file, std::int32_t player);
std::optional<std::int32_t> OwnerOfToken(SaveFile& file, std::string_view token);
