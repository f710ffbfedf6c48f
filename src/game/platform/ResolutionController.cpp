#include "game/platform/ResolutionController.h"

#include <algorithm>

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
