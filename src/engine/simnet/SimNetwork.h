#pragma once
#include <functional>
#include <map>
#include <memory>
#include <random>

#include "engine/net/DatagramSocket.h"

struct NetworkConditions {
    double delay = 0;   // seconds, one way
    double jitter = 0;  // seconds; a random delay up to this value is added
    double lossProbability = 0;
    // Average number of datagrams that are lost in a row. 1: each loss is independent of the
    // others.
    double meanLossBurstLength = 1;
    double duplicationProbability = 0;
    double reorderingProbability = 0;  // fraction of datagrams that arrive 40 ms later than others
    // Speed of the connection; 0 means no limit. Datagrams that would have to wait for more than
    // 200 ms are lost.
    double maxBytesPerSecond = 0;
};

// Simulates a network inside this process. The same seed always gives the same result. Peers have
// no IP addresses, only port numbers.
class SimNetwork {
public:
    explicit SimNetwork(const NetworkConditions& conditions, std::uint64_t seed = 1)
        : conditions(conditions), random(seed) {}

    double now = 0;  // seconds; advanced by the code that updates the simulated peers

    struct PeerConnection {
        bool isConnectionInterrupted = false;
        std::size_t bytesSent = 0, bytesReceived = 0;  // including the IP and UDP headers
    };
    std::map<std::uint16_t, PeerConnection> connectionsByPort;
    std::function<void(Net::ByteView)> onDatagramSent;

    static Net::Address MakeAddress(std::uint16_t port) { return {.port = port}; }

    std::unique_ptr<Net::DatagramSocket> OpenSocket(std::uint16_t port);

private:
    struct NetworkPath {  // from one port to another, in this direction only
        bool isLosingDatagrams = false;
        double queueEmptyTime = 0;  // when all datagrams sent so far will have left the sender
    };
    struct DatagramInTransit {
        Net::Address senderAddress;
        Net::Bytes datagramBytes;
    };
    class SimSocket;

    void ScheduleDelivery(const Net::Address& senderAddress, const Net::Address& to,
                          Net::ByteView datagram);
    bool GetRandomBool(double probability);
    bool IsDatagramLost(NetworkPath& path);
    double GetRandomDatagramDelay();

    NetworkConditions conditions;
    std::mt19937_64 random;
    std::map<std::pair<Net::Address, Net::Address>, NetworkPath>
        networkPaths;  // key: sender, receiver
    std::map<Net::Address, std::multimap<double, DatagramInTransit>> datagramsByReceiver;
};
