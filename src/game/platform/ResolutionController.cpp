#include "game/platform/ResolutionController.h"

#include <unistd.h>
#ifdef __ANDROID__
#include <sys/system_properties.h>
#endif

#include <algorithm>
#include <fstream>

// Returns the processor's frequency in MHz, or 0 if it is unknown. Phones and some computers have a
// file with the value in kHz, other machines a line such as "cpu MHz : 2600.000" in /proc/cpuinfo.
static int GetProcessorFrequency() {
    int kilohertz = 0;
    if (std::ifstream("/sys/devices/system/cpu/cpu0/cpufreq/cpuinfo_max_freq") >> kilohertz)
        return kilohertz / 1000;
    std::ifstream cpuInfo("/proc/cpuinfo");
    for (std::string line; std::getline(cpuInfo, line);)
        if (line.starts_with("cpu MHz")) return std::atoi(line.c_str() + line.find(':') + 1);
    return 0;
}

DeviceSpecs ReadDeviceSpecs() {
    const long bytes = sysconf(_SC_PHYS_PAGES) * sysconf(_SC_PAGE_SIZE);
    const int memory = static_cast<int>(bytes / (1 << 20));
    // The graphics processor of a phone has no memory of its own, so assume that it can use half of
    // the phone's memory.
    return {memory, memory / 2, GetProcessorFrequency()};
}

std::string GetManufacturer() {
    std::string name;
#ifdef __ANDROID__
    char maker[PROP_VALUE_MAX] = "";
    __system_property_get("ro.product.manufacturer", maker);
    name = maker;
#else
    std::getline(std::ifstream("/sys/devices/virtual/dmi/id/product_name"), name);
#endif
    return name;
}

bool IsVivoPhone(std::string deviceName) {
    std::ranges::transform(deviceName, deviceName.begin(),
                           [](unsigned char letter) { return std::tolower(letter); });
    return deviceName.find("vivo") != deviceName.npos;
}

static int RateDeviceSpec(int value, int high, int middle, int pointsForHigh, int pointsForMiddle,
                          int pointsForLow) {
    if (value > high) return pointsForHigh;
    return value > middle ? pointsForMiddle : pointsForLow;
}

float ComputeRenderScale(const DeviceSpecs& device, const Logger& log) {
    const int score = RateDeviceSpec(device.graphicsMemoryMB, 3072, 1536, 30, 15, 5) +
                      RateDeviceSpec(device.memory, 8192, 6143, 40, 25, 10) +
                      RateDeviceSpec(device.processorMHz, 3000, 2500, 30, 15, 5);
    log.LogDebug("系统内存: " + std::to_string(device.memory) +
                 "MB, 显存: " + std::to_string(device.graphicsMemoryMB) + "MB, 处理器频率: " +
                 std::to_string(device.processorMHz) + "MHz, 性能评分: " + std::to_string(score));
    const int level = score < 31 ? 20 : score < 51 ? 23 : 100;
    const float scale = level >= 30 ? 1 : level >= 23 ? 0.84375f : 0.66667f;
    log.LogDebug("机型性能 benchmarkLevel: " + std::to_string(level) +
                 "，设置分辨率缩放比例: " + std::to_string(scale));
    return scale;
}
