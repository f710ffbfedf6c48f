#pragma once
#include <filesystem>
#include <string>
#include <vector>

// Print an item of equipment or a player's account, for designers.
std::string InspectItem(const std::vector<std::string>& arguments);
std::string InspectAccount(const std::vector<std::string>& arguments);

struct StructMe;
// Reads an account from a file that contains it, or a game server's response with it, as JSON.
// Throws ContentError if there is no account, for example because the response is a refusal.
StructMe ReadAccount(const std::filesystem::path& file);
