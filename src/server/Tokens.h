#pragma once
#include "server/Database.h"

std::string RandomToken();  // returns 32 random hex digits, which nobody can guess

// Creates the token with which a player's phone proves who they are. Only its hash is stored, so
// nobody can sign in with what they read in the database. If a player has too many tokens, the
// oldest ones are deleted.
std::string CreatePlayerToken(Database& database, std::int32_t player);
std::optional<std::int32_t> FindPlayerByToken(Database& database, std::string_view token);
