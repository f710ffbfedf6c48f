#pragma once

struct sockaddr;

// Returns whether the IP address belongs to the public internet. Others lead to this machine, to
// its local network, or to nobody.
bool IsPublicAddress(const sockaddr& address);
// Returns whether the IP address is one of this machine, public or not.
bool IsAddressOfThisMachine(const sockaddr& address);
