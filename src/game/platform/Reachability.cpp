#include "game/platform/Reachability.h"

#include <netdb.h>
#include <sys/socket.h>
#include <unistd.h>

// Connecting a UDP socket sends nothing. It only checks whether there is a route to the address.
static bool HasNetworkRoute(const addrinfo& address) {
    const int probe = socket(address.ai_family, SOCK_DGRAM, 0);
    if (probe < 0) return false;
    const bool isReachable = connect(probe, address.ai_addr, address.ai_addrlen) == 0;
    close(probe);
    return isReachable;
}

static bool HasRouteTo(const std::string& address) {
    addrinfo hints{};
    hints.ai_flags = AI_NUMERICHOST;  // do not look up names, because that could block
    hints.ai_socktype = SOCK_DGRAM;
    addrinfo* addresses = nullptr;
    if (getaddrinfo(address.c_str(), "9", &hints, &addresses) != 0) return false;
    const bool isReachable = HasNetworkRoute(*addresses);
    freeaddrinfo(addresses);
    return isReachable;
}

static std::string GetHost(std::string serverAddress) {
    if (const std::size_t scheme = serverAddress.find("://"); scheme != serverAddress.npos)
        serverAddress.erase(0, scheme + 3);
    if (serverAddress.starts_with('[')) return serverAddress.substr(1, serverAddress.find(']') - 1);
    return serverAddress.substr(0, serverAddress.find_first_of(":/"));
}

bool ServerReachability::HasNetwork() const {
    const std::string host = GetHost(serverAddress);
    if (host == "localhost" || HasRouteTo(host)) return true;
    const bool isName = host.find_first_not_of("0123456789.") != host.npos &&
                        // IPv6 addresses contain colons, names do not.
                        host.find(':') == host.npos;
    // The server's name cannot be looked up here, so check whether there is a route to the internet
    // at all. These addresses are reserved for documentation and stand for any address on the
    // internet.
    return isName && (HasRouteTo("192.0.2.1") || HasRouteTo("2001:db8::1"));
}
