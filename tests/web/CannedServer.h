#pragma once
#include <openssl/ssl.h>

#include <atomic>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// An HTTP server for tests. It answers each request with the next of its prepared texts, sent
// unchanged, so that tests can also send invalid responses. After the last text it still reads
// requests, but no longer responds. With a PEM file that contains a certificate and its key, it is
// an HTTPS server.
class CannedServer {
public:
    static constexpr const char* closeWithoutResponse = "";
    static constexpr const char* neverRespond = "...";

    explicit CannedServer(std::vector<std::string> responses,
                          const std::filesystem::path& certificateAndKey = {});
    ~CannedServer();

    std::string Address() const {
        return (tls ? "https://127.0.0.1:" : "http://127.0.0.1:") + std::to_string(port);
    }
    std::vector<std::string> ReceivedRequests();  // the requests so far, with their headers

    // Existing connections stop transferring data, and neither side is notified.
    void LoseConnections() { isDroppingConnections = true; }
    int CountResumedTlsSessions() const { return resumedTlsSessions; }

    static std::string MakeResponse(std::string_view body, std::string_view status = "200 OK",
                                    std::string_view headers = "");

private:
    using TlsConnection = std::unique_ptr<SSL, void (*)(SSL*)>;  // null: not encrypted

    void HandleConnections();
    TlsConnection Encrypt(int connection);
    bool HandleRequest(int connection, SSL* tlsConnection);

    std::vector<std::string> responses, receivedRequests;
    std::mutex mutex;
    std::atomic<bool> isServerStopping = false, isDroppingConnections = false;
    std::unique_ptr<SSL_CTX, void (*)(SSL_CTX*)> tls{nullptr, SSL_CTX_free};
    std::map<int, TlsConnection> tlsConnections;  // by their socket
    std::atomic<int> resumedTlsSessions = 0;
    int listeningSocket = -1, port = 0;
    std::thread thread;
};
