#pragma once
#include <filesystem>
#include <string>
#include <vector>

// What designers may ask about equipment and players.
std::string InspectPiece(const std::vector<std::string>& arguments);
std::string InspectAccount(const std::vector<std::string>& arguments);

// Of a file with the account, or with the game server's answer that brings it. Throws ContentError
// when there is none, as in a refusal.
struct StructMe;
StructMe ReadAccount(const std::filesystem::path& file);
