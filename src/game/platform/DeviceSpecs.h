#pragma once
#include <string>

struct DeviceSpecs {
    int memory, graphicsMemoryMB;  // MB
    int processorMHz;
};

DeviceSpecs ReadDeviceSpecs();

// Returns the phone's manufacturer, or the model of a computer. Empty if it is unknown.
std::string GetManufacturer();
