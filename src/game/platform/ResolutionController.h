#pragma once
#include "engine/core/Logger.h"

struct DeviceSpecs {
    int memory, graphicsMemoryMB;  // MB
    int processorMHz;              // MHz
};

DeviceSpecs ReadDeviceSpecs();

// Returns whether this is a phone by vivo. On these phones, new players skip the step for the
// photo.
bool IsVivoPhone(std::string deviceName);
std::string GetDeviceName();  // returns the phone's model name; empty if it is unknown

// Returns the factor for the resolution of the game's world: weak devices draw fewer pixels. The
// user interface always has the full resolution.
float ComputeRenderScale(const DeviceSpecs& device, const Logger& log);
