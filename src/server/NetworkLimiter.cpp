#include "server/NetworkLimiter.h"

#include <chrono>

#include "server/ClientAddress.h"

bool NetworkLimiter::TryConsumeLimit(int socket) {
    const std::string address = GetAddressOf(socket, getpeername);
    if (address == GetAddressOf(socket, getsockname)) return true;
    const std::chrono::duration<double> now = std::chrono::steady_clock::now().time_since_epoch();
    return limiter.TryConsumeLimit(GetNetworkOf(address),
                                   static_cast<std::int64_t>(now.count() * countPerSecond));
}
