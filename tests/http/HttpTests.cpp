#include <deque>

#include "engine/net/UdpSocket.h"
#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/InfoRequests.h"
#include "game/account/requests/NoticeRequests.h"
#include "tests/http/ServerProcess.h"

// Waits for the next of the updates that the server does every second. On a busy machine, that can
// take longer than a second.
static void WaitForUpdate(const ServerProcess& server, const std::string& token) {
    Connection phone(server), other(server);
    phone.SendBytes(Connection::FormatRequest(AwaitNoticesRequest{}, token));
    // When the server responds to this request, it has also read the phone's.
    other.Post(InfoMeRequest{}, token);
    other.Post(MoveClockRequest{AwaitNoticesRequest::longPollSeconds + 1});
    phone.Receive();  // the update answers phones that have waited for longer than this
}

TEST_CASE("malformed HTTP requests get an error, and the server keeps working") {
    const TestFolder folder;
    const Settings settings = MakeSettingsForHttpAndHttps(folder);
    ServerProcess server(folder.path, settings);
    const Connection silent(server);
    const std::string requestStart = "POST /api/info/me HTTP/1.1\r\nHost: a\r\n";
    const struct {
        std::string requestBytes, expectedStatus;
    } cases[] = {
        {"\x01\x02 hello\r\n\r\n", "HTTP/1.1 400"},
        {requestStart + "Content-Length: -5\r\n\r\n", "HTTP/1.1 400"},
        {requestStart + "X: " + std::string(100'000, 'a') + "\r\n\r\n", "HTTP/1.1 400"},
        {requestStart + "Content-Length: 8000000\r\n\r\n" + std::string(8'000'000, 'a'),
         "HTTP/1.1 413"},
        {"DELETE /api/info/me HTTP/1.1\r\nHost: a\r\n\r\n", "HTTP/1.1 501"},
    };
    for (const auto& [requestBytes, expectedStatus] : cases)
        CHECK(Connection(server).SendAndReceive(requestBytes).substr(0, expectedStatus.size()) ==
              expectedStatus);
    Connection phone(server);
    const auto ann = ParseData<LoginData>(phone.Post(MakeAnnsLogin()));
    CHECK(ParseData<StructMe>(phone.Post(InfoMeRequest{}, ann.token)).openId == "ann");
    CHECK(server.Stop() == 0);
}

TEST_CASE(
    "a client that sends requests without reading responses does not fill the server's memory") {
    const TestFolder folder;
    const Settings settings = MakeSettingsForHttpAndHttps(folder);
    ServerProcess server(folder.path, settings);
    const std::string token = ParseData<LoginData>(Connection(server).Post(MakeAnnsLogin())).token;
    const std::string request = Connection::FormatRequest(InfoMeRequest{}, token);
    std::string requests;
    while (requests.size() < 300 * request.size()) requests += request;
    Connection phone(server);
    // The server stops reading requests when its responses are not read. Sending then times out.
    const timeval timeout{1, 0};
    setsockopt(phone.socket, SOL_SOCKET, SO_SNDTIMEO, &timeout, sizeof timeout);
    const int memoryBefore = server.GetMemoryInMegabytes();
    int sentCount = 0;
    while (sentCount < 1'000 && phone.SendBytes(requests)) ++sentCount;  // up to 43 MB
    CHECK(server.GetMemoryInMegabytes() < memoryBefore + 3);
    CHECK(server.Stop() == 0);
}

TEST_CASE("clients that never finish their requests do not fill the server's memory") {
    const TestFolder folder;
    const Settings settings = MakeSettingsForHttpAndHttps(folder);
    const OpenFileLimit fileLimit(8'000);
    ServerProcess server(folder.path, settings);
    const std::string requestStart =
        "POST /api/login HTTP/1.1\r\nHost: a\r\nContent-Length: 65000\r\n\r\n";
    const std::string token = ParseData<LoginData>(Connection(server).Post(MakeAnnsLogin())).token;
    const int memoryBefore = server.GetMemoryInMegabytes();
    std::vector<std::unique_ptr<Connection>> strangers(4'800);
    for (std::size_t first = 0; first < strangers.size(); first += 800) {
        RepeatInThreads(800, [&](int i) {
            strangers[first + i] = std::make_unique<Connection>(server);
            strangers[first + i]->SendBytes(requestStart + std::string(64'900, 'a'));
        });
        WaitForUpdate(server, token);
    }
    CHECK(server.GetMemoryInMegabytes() < memoryBefore + 130);  // the strangers send 312 MB
    CHECK(!ParseData<LoginData>(Connection(server).Post(MakeAnnsLogin())).token.empty());
    CHECK(server.Stop() == 0);
}

TEST_CASE("the game server's own address is numeric even if it is configured with a host name") {
    const TestFolder folder;
    const Settings settings = MakeTestSettings(folder);
    const GameServer server({.folder = folder.path, .address = "localhost", .port = 0},
                            ShippedTables(), settings);
    CHECK(Net::ParseAddress(server.Address(), 0));
}

TEST_CASE(
    "a killed server, or one with a full disk, keeps exactly the changes that it has confirmed") {
    const TestFolder folder;
    const Settings settings = MakeTestSettings(folder);
    struct WritingPlayer {
        std::string token;
        int confirmed = 0;  // the latest value that the server has confirmed
        int pending = 0;    // the latest value that was sent, unless the server refused it
        int refused = 0;    // the latest value that the server has refused
    };
    std::vector<WritingPlayer> writers(12);
    {
        const ServerProcess server(folder.path, settings);
        for (std::size_t i = 0; i < writers.size(); ++i) {
            const std::string name = "writer" + std::to_string(i);
            writers[i].token = ParseData<LoginData>(Connection(server).Post(MakeLogin(name))).token;
        }
    }
    std::mt19937 randomEngine(1);
    int sent = 0, confirmed = 0, refused = 0, storedThoughRefused = 0, round = 0;
    // On a slow machine, a server handles fewer requests before it is killed. The test then needs
    // more rounds, and longer ones.
    const auto isEnough = [&] { return round >= 30 && confirmed > 500 && refused > 50; };
    for (; !isEnough() && round < 600; ++round) {
        const rlim_t diskBytes = round % 3 == 0 ? randomEngine() % 1'000'000 : RLIM_INFINITY;
        const int microsecondsOfLife = (5'000 + int(randomEngine() % 60'000)) * (1 + round / 30);
        const ServerProcess server(folder.path, settings, microsecondsOfLife, diskBytes);
        std::deque<Connection> phones;
        bool isAlive = true;
        for (WritingPlayer& writer : writers) {
            const std::string response =
                phones.emplace_back(server).Post(InfoMeRequest{}, writer.token);
            isAlive = !response.empty();
            if (!isAlive) break;
            const int storedValue = std::atoi(ParseData<StructMe>(response).profile.me.c_str());
            // SQLite first writes each change to a log. If the disk is full, the end of the change
            // is missing there, and the server refuses the change. But old bytes at this place of
            // the log can happen to equal the missing ones. SQLite then finds a complete change
            // when it opens the file again, and keeps it.
            const bool isRefused = storedValue != writer.confirmed && storedValue == writer.refused;
            storedThoughRefused += isRefused;
            INFO("round ", round, ": stored ", storedValue, ", confirmed ", writer.confirmed,
                 ", pending ", writer.pending, ", refused ", writer.refused);
            REQUIRE(
                (storedValue == writer.confirmed || storedValue == writer.pending || isRefused));
            writer.confirmed = writer.pending = storedValue;
            writer.refused = 0;
        }
        while (isAlive) {
            for (std::size_t i = 0; i < writers.size(); ++i) {
                writers[i].pending = ++sent;
                phones[i].SendBytes(Connection::FormatRequest(
                    InfoMeUpdateRequest{"me", std::to_string(sent)}, writers[i].token));
            }
            for (std::size_t i = 0; i < writers.size(); ++i) {
                const std::string response = phones[i].Receive();
                isAlive = isAlive && !response.empty();
                if (response.empty()) continue;
                const bool isAccepted = response.find("\"code\":200") != response.npos;
                if (!isAccepted) writers[i].refused = writers[i].pending;
                (isAccepted ? writers[i].confirmed : writers[i].pending) =
                    isAccepted ? writers[i].pending : writers[i].confirmed;
                ++(isAccepted ? confirmed : refused);
            }
        }
    }
    INFO(confirmed, " confirmed, ", refused,
         " refused, of which stored anyway: ", storedThoughRefused);
    // The disk is full in every third round. Each time, at most one refused change may be stored.
    CHECK(storedThoughRefused <= (round + 2) / 3);
    CHECK(isEnough());
}
