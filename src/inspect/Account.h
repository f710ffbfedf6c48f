#pragma once
#include <filesystem>
#include <string>
#include <vector>

// Describe an item of equipment or a player's account, for designers.
std::string InspectItem(const std::vector<std::string>& arguments);
std::string InspectAccount(const std::vector<std::string>& arguments);

struct StructMe;
// Reads an account from a JSON file. The file contains either the account or a game server's
// response with the account. Throws ContentError if there is no account.
StructMe ReadAccount(const std::filesystem::path& file);
