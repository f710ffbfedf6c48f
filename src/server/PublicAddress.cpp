#include "server/PublicAddress.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <span>

struct Network {
    const char* address;
    int prefix;  // number of bits that all of its addresses have in common
};

static constexpr Network reservedNetworks[] = {
    {"0.0.0.0", 8},        // this network
    {"10.0.0.0", 8},       // private networks
    {"100.64.0.0", 10},    // between providers and their customers
    {"127.0.0.0", 8},      // this machine
    {"169.254.0.0", 16},   // link-local
    {"172.16.0.0", 12},    // private networks
    {"192.0.0.0", 24},     // special protocols
    {"192.0.2.0", 24},     // documentation
    {"192.88.99.0", 24},   // relays to IPv6
    {"192.168.0.0", 16},   // private networks
    {"198.18.0.0", 15},    // benchmarks
    {"198.51.100.0", 24},  // documentation
    {"203.0.113.0", 24},   // documentation
    {"224.0.0.0", 3},      // multicast, reserved, broadcast
    // All public IPv6 addresses start with the bits 001. Some of these contain an IPv4 address.
    {"::", 3},
    {"4000::", 2},
    {"8000::", 1},
    {"2001::", 23},      // special protocols, such as Teredo
    {"2001:db8::", 32},  // documentation
    {"2002::", 16},      // 6to4
    {"3fff::", 20},      // documentation
};

using Bytes = std::span<const unsigned char>;

static Bytes GetBytes(const sockaddr& address) {
    if (address.sa_family == AF_INET6)
        return reinterpret_cast<const sockaddr_in6&>(address).sin6_addr.s6_addr;
    const auto& ip = reinterpret_cast<const sockaddr_in&>(address).sin_addr;
    return {reinterpret_cast<const unsigned char*>(&ip), sizeof ip};
}

bool IsPublicAddress(const sockaddr& address) {
    const Bytes bytes = GetBytes(address);
    return std::ranges::none_of(reservedNetworks, [&](const Network& network) {
        std::array<unsigned char, 16> start;
        // This fails for networks of the other IP version.
        if (inet_pton(address.sa_family, network.address, start.data()) != 1) return false;
        const int fullBytes = network.prefix / 8, otherBits = network.prefix % 8;
        return std::equal(start.begin(), start.begin() + fullBytes, bytes.begin()) &&
               (start[fullBytes] ^ bytes[fullBytes]) >> (8 - otherBits) == 0;
    });
}

// The system uses the same address for both ends of a connection to this machine.
bool IsAddressOfThisMachine(const sockaddr& address) {
    const int udpSocket = socket(address.sa_family, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    sockaddr_storage source{};
    socklen_t size = address.sa_family == AF_INET6 ? sizeof(sockaddr_in6) : sizeof(sockaddr_in);
    // For UDP, `connect` sends nothing.
    const bool isReachable =
        connect(udpSocket, &address, size) == 0 &&
        getsockname(udpSocket, reinterpret_cast<sockaddr*>(&source), &size) == 0;
    close(udpSocket);
    return isReachable && std::ranges::equal(GetBytes(reinterpret_cast<const sockaddr&>(source)),
                                             GetBytes(address));
}
