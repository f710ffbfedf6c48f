#pragma once
// These headers are precompiled for all source files. Each file still includes what it uses.
#include <algorithm>
#include <array>
#include <cmath>
#include <coroutine>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <glm/glm.hpp>
#include <glm/gtc/quaternion.hpp>
#include <map>
#include <memory>
#include <optional>
#include <source_location>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "engine/core/App.h"
#include "engine/net/Wire.h"
#include "engine/records/Enum.h"
#include "engine/records/Record.h"
