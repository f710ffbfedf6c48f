#include "engine/net/UdpSocket.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace Net {

// Size of the socket's buffer for datagrams that arrive during a long frame.
static constexpr int receiveBufferBytes = 1 << 20;

// An address in the format of the socket functions. Converts it from and to Address.
struct SystemAddress {
    sockaddr_storage socketAddress;
    socklen_t socketAddressLength = sizeof socketAddress;

    SystemAddress() {}  // a socket function fills it later
    SystemAddress(const Address& address, bool isIPv4) : socketAddress{} {
        if (isIPv4) {
            auto& ipv4 = *reinterpret_cast<sockaddr_in*>(&socketAddress);
            ipv4.sin_family = AF_INET;
            ipv4.sin_port = htons(address.port);
            std::memcpy(&ipv4.sin_addr, &address.ip[12], 4);
            socketAddressLength = sizeof ipv4;
        } else {
            auto& ipv6 = *reinterpret_cast<sockaddr_in6*>(&socketAddress);
            ipv6.sin6_family = AF_INET6;
            ipv6.sin6_port = htons(address.port);
            std::ranges::copy(address.ip, ipv6.sin6_addr.s6_addr);
            socketAddressLength = sizeof ipv6;
        }
    }

    Address ToAddress() const {
        Address address;
        if (socketAddress.ss_family == AF_INET) {
            const auto& ipv4 = *reinterpret_cast<const sockaddr_in*>(&socketAddress);
            address.port = ntohs(ipv4.sin_port);
            address.ip[10] = address.ip[11] = 0xff;
            std::memcpy(&address.ip[12], &ipv4.sin_addr, 4);
        } else {
            const auto& ipv6 = *reinterpret_cast<const sockaddr_in6*>(&socketAddress);
            address.port = ntohs(ipv6.sin6_port);
            std::ranges::copy(ipv6.sin6_addr.s6_addr, address.ip.begin());
        }
        return address;
    }

    sockaddr* Get() { return reinterpret_cast<sockaddr*>(&socketAddress); }
};

UdpSocket::UdpSocket(const Address& local) {
    constexpr int type = SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC;
    socketDescriptor = socket(AF_INET6, type, 0);
    isIPv4Only = socketDescriptor < 0;
    if (isIPv4Only) socketDescriptor = socket(AF_INET, type, 0);
    if (socketDescriptor < 0) {
        socketError = "cannot open a UDP socket: " + std::string(std::strerror(errno));
        return;
    }
    const int off = 0;
    if (!isIPv4Only) setsockopt(socketDescriptor, IPPROTO_IPV6, IPV6_V6ONLY, &off, sizeof off);
    setsockopt(socketDescriptor, SOL_SOCKET, SO_RCVBUF, &receiveBufferBytes,
               sizeof receiveBufferBytes);
    SystemAddress address(local, isIPv4Only);
    if (bind(socketDescriptor, address.Get(), address.socketAddressLength) != 0)
        socketError =
            "cannot open UDP port " + std::to_string(local.port) + ": " + std::strerror(errno);
}

UdpSocket::~UdpSocket() { close(socketDescriptor); }

void UdpSocket::Send(const Address& to, ByteView datagram) {
    if (isIPv4Only && !IsIPv4(to)) return;
    // Errors of `sendto` are ignored: the datagram is then treated as lost.
    SystemAddress address(to, isIPv4Only);
    sendto(socketDescriptor, datagram.data(), datagram.size(), 0, address.Get(),
           address.socketAddressLength);
}

bool UdpSocket::Receive(Address& from, Bytes& datagram) {
    if (nextDatagramInBatch == receivedDatagramCount && !ReceiveDatagramBatch()) return false;
    from = senderAddresses[nextDatagramInBatch];
    const std::byte* start = &receiveBuffer[nextDatagramInBatch * maxDatagramBytes];
    datagram.assign(start, start + datagramSizes[nextDatagramInBatch]);
    ++nextDatagramInBatch;
    return true;
}

bool UdpSocket::ReceiveDatagramBatch() {
    // If the previous batch had fewer datagrams than it could contain, the socket was empty.
    const bool wasSocketEmpty =
        receivedDatagramCount > 0 && receivedDatagramCount < maxDatagramsPerSystemCall;
    receivedDatagramCount = nextDatagramInBatch = 0;
    if (wasSocketEmpty) return false;
    std::array<SystemAddress, maxDatagramsPerSystemCall> senders;
    std::array<iovec, maxDatagramsPerSystemCall> buffers;
    std::array<mmsghdr, maxDatagramsPerSystemCall> messageHeaders{};
    for (std::size_t i = 0; i < maxDatagramsPerSystemCall; ++i) {
        buffers[i] = {&receiveBuffer[i * maxDatagramBytes], maxDatagramBytes};
        messageHeaders[i].msg_hdr = {.msg_name = senders[i].Get(),
                                     .msg_namelen = senders[i].socketAddressLength,
                                     .msg_iov = &buffers[i],
                                     .msg_iovlen = 1};
    }
    const int count =
        recvmmsg(socketDescriptor, messageHeaders.data(), maxDatagramsPerSystemCall, 0, nullptr);
    if (count <= 0) return false;
    receivedDatagramCount = static_cast<std::size_t>(count);
    for (std::size_t i = 0; i < receivedDatagramCount; ++i) {
        datagramSizes[i] = messageHeaders[i].msg_len;
        senderAddresses[i] = senders[i].ToAddress();
    }
    return true;
}

void UdpSocket::Connect(const Address& peer) {
    SystemAddress address(peer, isIPv4Only);
    connect(socketDescriptor, address.Get(), address.socketAddressLength);
}

std::uint16_t UdpSocket::LocalPort() const {
    SystemAddress address;
    getsockname(socketDescriptor, address.Get(), &address.socketAddressLength);
    return address.ToAddress().port;
}

}  // namespace Net
