#pragma once
#include <filesystem>

// What the programs read lies in the folder `share`, beside the one of the programs.
std::filesystem::path ShareFolder();
