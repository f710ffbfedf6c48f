#pragma once
#include <sys/socket.h>

#include <cstdint>
#include <string>

// Returns the IP address of one end of a connection. `getAddress` is getsockname for this machine's
// end, or getpeername for the other one.
std::string GetAddressOf(int socket, decltype(getsockname)* getAddress);

// Returns a number for the network to which an IP address belongs. For IPv4, this is the address
// itself. For IPv6, it is the first 56 bits of the address: usually, all addresses that start with
// them belong to one household or to one data centre.
std::int64_t GetNetworkOf(std::string address);
