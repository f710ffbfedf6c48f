#pragma once
#include "engine/core/Logger.h"

struct DeviceFacts {
    int memory, graphicsMemory;  // MB
    int processorFrequency;      // MHz
};

DeviceFacts ReadDeviceFacts();

// Phones by vivo leave out the photo of a new player's first steps.
bool IsVivo(std::string deviceName);
std::string DeviceName();  // empty when the device doesn't say

// The share of its full resolution in which this device draws the game's world: weak ones draw
// fewer pixels. The interface stays sharp.
float RenderScale(const DeviceFacts& device, const Logger& log);
