#pragma once
#include "forge/models/GeneratedModel.h"

// A sculpture with its clips as glTF 2.0 binary, the format that artists open, change and export.
std::string ToGlb(const GeneratedModel& sculpture,
                  const std::map<std::string, ClipDefinition>& clips);
