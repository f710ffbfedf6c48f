#pragma once
#include "forge/models/GeneratedModel.h"

// Returns a model with its clips as a binary glTF 2.0 file.
std::string ToGlb(const GeneratedModel& model,
                  const std::map<std::string, AnimationClipDefinition>& clips);
