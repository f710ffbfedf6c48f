#pragma once
#include "engine/core/Logger.h"

struct DeviceSpecs {
    int memory, graphicsMemoryMB;  // MB
    int processorMHz;
};

DeviceSpecs ReadDeviceSpecs();

bool IsVivoPhone(std::string deviceName);
// Returns the phone's manufacturer, or the model of a computer. Empty if it is unknown.
std::string GetManufacturer();

// Returns the factor for the resolution of the game's world: weak devices draw fewer pixels. The
// user interface always has the full resolution.
float ComputeRenderScale(const DeviceSpecs& device, const Logger& log);
