#pragma once
#include <atomic>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// An HTTP server for tests. It answers each request with the next of its prepared texts, sent
// unchanged, so that tests can also send invalid responses. After the last text it still reads
// requests, but no longer responds.
class CannedServer {
public:
    static constexpr const char* closeWithoutResponse = "";
    static constexpr const char* neverRespond = "...";

    explicit CannedServer(std::vector<std::string> responses);
    ~CannedServer();

    std::string Address() const { return "http://127.0.0.1:" + std::to_string(port); }
    std::vector<std::string> ReceivedRequests();  // the requests so far, with their headers

    // Existing connections stop transferring data, and neither side is notified. This is what
    // happens when a phone switches to another network.
    void LoseConnections() { isDroppingConnections = true; }

    static std::string MakeResponse(std::string_view body, std::string_view status = "200 OK",
                                    std::string_view headers = "");

private:
    void HandleConnections();
    bool HandleRequest(int connection);

    std::vector<std::string> responses, receivedRequests;
    std::mutex mutex;
    std::atomic<bool> isServerStopping = false, isDroppingConnections = false;
    int listeningSocket = -1, port = 0;
    std::thread thread;
};
