#pragma once
#include <filesystem>

#include "engine/net/Transport.h"

// Returns a version that is equal on two peers if they can play together: if this program's battle
// rules and the tables and rooms in the folder `resourceFolder` are the same.
Net::ProtocolVersion ComputeProtocolVersion(const std::filesystem::path& resourceFolder);
