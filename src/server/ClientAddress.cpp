#include "server/ClientAddress.h"

#include <arpa/inet.h>
#include <netdb.h>

#include <algorithm>
#include <cstring>

std::string GetAddressOf(int socket, decltype(getsockname)* getAddress) {
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    char text[NI_MAXHOST] = "";
    getAddress(socket, reinterpret_cast<sockaddr*>(&address), &size);
    getnameinfo(reinterpret_cast<sockaddr*>(&address), size, text, sizeof text, nullptr, 0,
                NI_NUMERICHOST);
    return text;
}

std::int64_t GetNetworkOf(std::string address) {
    address.resize(std::min(address.find('%'), address.size()));  // fe80::1%eth0
    in6_addr bytes{};
    // An IPv4 client can also have an address such as ::ffff:192.168.1.2, depending on the address
    // on which the server listens.
    const bool isIPv6 = address.find(':') != address.npos;
    inet_pton(AF_INET6, (isIPv6 ? address : "::ffff:" + address).c_str(), &bytes);
    const bool isIPv4 = IN6_IS_ADDR_V4MAPPED(&bytes);
    std::int64_t network = 0;
    std::memcpy(&network, &bytes.s6_addr[isIPv4 ? 8 : 0], isIPv4 ? 8 : 7);
    return network;
}
