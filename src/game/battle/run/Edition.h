#pragma once
#include <filesystem>

#include "engine/net/Transport.h"

// Tells apart what would not play together: this program's rules, and the tables and rooms that lie
// in `share`.
Net::ProtocolVersion ComputeProtocolVersion(const std::filesystem::path& share);
