#include "engine/core/Share.h"

std::filesystem::path ShareFolder() {
    return std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "share";
}
