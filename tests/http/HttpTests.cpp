#include <deque>

#include "engine/net/UdpSocket.h"
#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/InfoRequests.h"
#include "game/account/requests/NoticeRequests.h"
#include "game/account/requests/SignInRequests.h"
#include "tests/http/ServerProcess.h"
#include "tests/server/Pictures.h"

static LoginRequest MakeLogin(const std::string& name) {
    return {name, PlatformToken("qq", name, "sesame"), "qq"};
}
static LoginRequest MakeAnnsLogin() { return MakeLogin("ann"); }

// Returns the HTTP request that uploads a photo to an address that the server has signed.
static std::string MakeUploadRequest(Connection& phone, const LoginData& player,
                                     const std::string& photo, int number = 1) {
    const ImageSignRequest signRequest{player.userId + "_" + std::to_string(number) + ".JPG"};
    return "PUT " + ParseData<BasicClass>(phone.Post(signRequest, player.token)).content +
           " HTTP/1.1\r\nHost: a\r\nContent-Length: " + std::to_string(photo.size()) + "\r\n\r\n" +
           photo;
}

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

TEST_CASE("many connections that send nothing do not prevent players from connecting") {
    const TestFolder folder;
    const Settings settings = MakeSettingsForHttpAndHttps(folder);
    auto fileLimit = std::make_unique<OpenFileLimit>(128);
    ServerProcess server(folder.path, settings);
    fileLimit.reset();
    std::vector<std::unique_ptr<Connection>> silent;
    while (silent.size() < 200) silent.push_back(std::make_unique<Connection>(server.port));
    std::string response;
    for (int tries = 0; tries < 5 && response.empty(); ++tries)
        response = Connection(server).Post(MakeAnnsLogin());
    REQUIRE(!response.empty());
    CHECK(!ParseData<LoginData>(response).token.empty());
    CHECK(server.Stop() == 0);
}

TEST_CASE(
    "when too many clients connect without signing in, the server closes their connections, not "
    "those of players") {
    const TestFolder folder;
    const Settings settings = MakeSettingsForHttpAndHttps(folder);
    auto fileLimit = std::make_unique<OpenFileLimit>(128);
    ServerProcess server(folder.path, settings);
    fileLimit.reset();
    Connection phone(server), secondPhone(server);
    const std::string token = ParseData<LoginData>(phone.Post(MakeAnnsLogin())).token;
    phone.SendBytes(Connection::FormatRequest(AwaitNoticesRequest{}, token));
    // The server reads data in the order of arrival. So when it responds to this request, it has
    // also read the phone's request.
    secondPhone.Post(InfoMeRequest{}, token);
    secondPhone.SendBytes(Connection::FormatRequest(AwaitNoticesRequest{}, token));
    REQUIRE(!phone.Receive().empty());
    std::deque<Connection> strangers;
    while (strangers.size() < 200) strangers.emplace_back(server).SendBytes("POST /api/login");
    CHECK(strangers.front().Receive().empty());  // the server has closed this connection
    CHECK(!phone.Post(InfoMeRequest{}, token).empty());
    CHECK(server.Stop() == 0);
}

TEST_CASE("20,000 lost connections leave no open files and no memory behind") {
    const TestFolder folder;
    const Settings settings = MakeSettingsForHttpAndHttps(folder);
    ServerProcess server(folder.path, settings);
    std::string token;
    // One request for each player, because a player's new request for notices ends the previous
    // one.
    std::vector<std::string> noticeRequests;
    while (noticeRequests.size() < 300) {
        const LoginRequest player = MakeLogin(std::to_string(noticeRequests.size()));
        token = ParseData<LoginData>(Connection(server).Post(player)).token;
        noticeRequests.push_back(Connection::FormatRequest(AwaitNoticesRequest{}, token));
    }
    const auto loseConnections = [&](int count) {
        for (int lostCount = 0; lostCount < count; lostCount += 100) {
            RepeatInThreads(100, [&](int i) {
                Connection(server).SendBytes(
                    noticeRequests[(lostCount + i) % noticeRequests.size()]);
            });
            // The response shows that the server has accepted all earlier connections.
            Connection(server).Post(InfoMeRequest{}, token);
        }
        for (int tries = 0; tries < 600 && server.CountOpenFiles() >= 50; ++tries) usleep(100'000);
    };
    loseConnections(1'000);
    const int memoryBefore = server.GetMemoryInMegabytes();
    loseConnections(server.isEncrypted ? 4'000 : 19'000);  // handshakes take longer
    CHECK(server.CountOpenFiles() < 50);
    CHECK(server.GetMemoryInMegabytes() < memoryBefore + 10);

    // A player's new request for notices ends the previous one, even if its connection still seems
    // to be open.
    Connection silent(server), next(server);
    silent.SendBytes(noticeRequests[0]);
    // When the server responds to this request, it has also read the one of `silent`.
    Connection(server).Post(InfoMeRequest{}, token);
    next.SendBytes(noticeRequests[0]);
    CHECK(!silent.Receive().empty());
    CHECK(server.Stop() == 0);
}

TEST_CASE("a player who disconnects while the server sends a notice is soon shown as offline") {
    World world;
    const TestPlayer ann(world, "ann");
    NoticeQueue& notices = world.server.notices;
    {
        Connection phone(world.server.Port());
        phone.SendBytes(Connection::FormatRequest(AwaitNoticesRequest{}, ann.token));
        while (!notices.IsListening(ann.id)) world.server.Poll();
        const linger lingerOption{1, 5};
        setsockopt(phone.socket, SOL_SOCKET, SO_LINGER, &lingerOption, sizeof lingerOption);
    }
    notices.QueueNotice(ann.id, {.key = NoticeKey::accountChanged});
    notices.SendQueuedNotices();  // before the system reports the closed connection to the server
    world.server.MoveClock(20);
    notices.Update();
    CHECK(!notices.IsListening(ann.id));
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

TEST_CASE("a connection on which no packets arrive any more is closed") {
    const TestFolder folder;
    const Settings settings = MakeTestSettings(folder);
    ServerProcess server(folder.path, settings);
    const std::string token = ParseData<LoginData>(Connection(server).Post(MakeAnnsLogin())).token;
    Connection phone(server), other(server);
    phone.SendBytes(Connection::FormatRequest(AwaitNoticesRequest{}, token));
    // When the server responds to this request, it has also read the phone's.
    other.Post(InfoMeRequest{}, token);
    if (!phone.DropIncomingPackets()) {
        MESSAGE("Skipped: on this system, only root can drop incoming packets.");
        return;
    }
    const auto openFilesBefore = server.CountOpenFiles();
    other.Post(MoveClockRequest{30});  // 30 seconds later, the server answers the phone's request
    for (int tries = 0; tries < 350 && server.CountOpenFiles() >= openFilesBefore; ++tries)
        usleep(100'000);
    CHECK(server.CountOpenFiles() < openFilesBefore);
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

TEST_CASE("only photo uploads may be large, and they do not block other players") {
    const TestFolder folder;
    const Settings settings = MakeSettingsForHttpAndHttps(folder);
    ServerProcess server(folder.path, settings);
    Connection phone(server);
    const auto ann = ParseData<LoginData>(phone.Post(MakeAnnsLogin()));
    const std::string photo = MakeNoiseJpeg(1024, 1024), name = ann.userId + "_1.JPG";
    REQUIRE(photo.size() > 4'000'000);
    const auto put = [&](const std::string& address) {
        return "PUT " + address +
               " HTTP/1.1\r\nHost: a\r\nContent-Length: " + std::to_string(photo.size()) +
               "\r\n\r\n" + photo;
    };
    const std::string refusedStatus = "HTTP/1.1 413", acceptedStatus = "HTTP/1.1 200";
    CHECK(Connection(server).SendAndReceive(put("/profile/" + name)).starts_with(refusedStatus));

    const auto uploadAddress =
        ParseData<BasicClass>(phone.Post(ImageSignRequest{name}, ann.token)).content;
    Connection lostConnection(server), newConnection(server);
    const std::string request = put(uploadAddress);
    lostConnection.SendBytes(request.substr(0, 100'000));
    // When the server responds to this request, it has also read the first part of the upload.
    phone.Post(InfoMeRequest{}, ann.token);
    newConnection.SendBytes(request);
    CHECK(ParseData<StructMe>(phone.Post(InfoMeRequest{}, ann.token)).openId == "ann");
    CHECK(newConnection.Receive().starts_with(acceptedStatus));
    // One thread scales photos, the other one serves the players.
    CHECK(server.CountThreads() == 2);
    CHECK(lostConnection.Receive().empty());
    CHECK(newConnection.SendAndReceive(put("/profile/" + name)).starts_with(refusedStatus));
    CHECK(server.Stop() == 0);
}

TEST_CASE("many unfinished photo uploads do not fill the server's memory or block other uploads") {
    const TestFolder folder;
    const Settings settings = MakeSettingsForHttpAndHttps(folder);
    ServerProcess server(folder.path, settings);
    Connection phone(server);
    const auto ann = ParseData<LoginData>(phone.Post(MakeAnnsLogin()));
    const std::string large = MakeNoiseJpeg(1024, 1024), mediumPhoto = MakeNoiseJpeg(500, 500);
    const int memoryBefore = server.GetMemoryInMegabytes();
    struct {
        std::size_t playerCount;
        const std::string& photo;
        // Bytes at the end of the photo that are never sent.
        std::size_t missingByteCount;
    } crowds[] = {{40, large, 1}, {80, mediumPhoto, mediumPhoto.size()}};
    for (const auto& [playerCount, photo, missingByteCount] : crowds) {
        std::deque<Connection> crowd;
        while (crowd.size() < playerCount) {
            const auto player = ParseData<LoginData>(
                phone.Post(MakeLogin("player" + std::to_string(crowd.size()))));
            std::string put = MakeUploadRequest(phone, player, photo);
            put.resize(put.size() - missingByteCount);
            crowd.emplace_back(server).SendBytes(put);
        }
        CHECK(server.GetMemoryInMegabytes() < memoryBefore + 60);  // the players send up to 173 MB
        CHECK(phone.SendAndReceive(MakeUploadRequest(phone, ann, mediumPhoto))
                  .starts_with("HTTP/1.1 200"));
    }
    CHECK(server.Stop() == 0);
}

TEST_CASE("uploaded photos are refused at once if the server's disk has too little space") {
    const TestFolder folder;
    const Settings settings = MakeTestSettings(folder);
    ServerProcess server(folder.path, settings, 0, 600'000);
    Connection phone(server);
    const auto ann = ParseData<LoginData>(phone.Post(MakeAnnsLogin()));
    const std::string put = MakeUploadRequest(phone, ann, MakeNoiseJpeg(1024, 1024));
    CHECK(phone.SendAndReceive(put).starts_with("HTTP/1.1 507"));
    Connection secondPhone(server);
    CHECK(secondPhone.SendAndReceive(MakeUploadRequest(secondPhone, ann, MakeNoiseJpeg(32, 32)))
              .starts_with("HTTP/1.1 200"));
}

TEST_CASE(
    "clients that request photos without reading the responses do not fill the server's memory") {
    const TestFolder folder;
    const Settings settings = MakeSettingsForHttpAndHttps(folder);
    std::vector<std::string> photos;
    ServerProcess firstServer(folder.path, settings);
    Connection phone(firstServer);
    for (int i = 0; i < 30; ++i) {  // ten photos for each of three players
        const auto player =
            ParseData<LoginData>(phone.Post(MakeLogin("player" + std::to_string(i % 3))));
        const std::string put = MakeUploadRequest(phone, player, MakeNoiseJpeg(1024, 1024 - i), i);
        REQUIRE(phone.SendAndReceive(put).starts_with("HTTP/1.1 200"));
        photos.push_back("/profile/" + player.userId + "_" + std::to_string(i) + ".JPG/ls");
    }
    firstServer.Stop();
    // Measure a new process: the first one could reuse memory that it has freed, which would hide
    // how much the responses need.
    ServerProcess server(folder.path, settings);
    const int memoryBefore = server.GetMemoryInMegabytes();
    std::deque<Connection> strangers;
    while (strangers.size() < 120) {
        const int smallBufferSize = 4096;
        const std::string& photo = photos[strangers.size() % photos.size()];
        Connection& stranger = strangers.emplace_back(server);
        setsockopt(stranger.socket, SOL_SOCKET, SO_RCVBUF, &smallBufferSize,
                   sizeof smallBufferSize);
        stranger.SendBytes("GET " + photo + " HTTP/1.1\r\nHost: a\r\n\r\n");
    }
    CHECK(!ParseData<LoginData>(Connection(server).Post(MakeAnnsLogin())).token.empty());
    // The server sends photos from temporary files. In memory, they would need more than 25 MB.
    CHECK(server.GetMemoryInMegabytes() < memoryBefore + 10);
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
            const LoginRequest login{name, PlatformToken("qq", name, "sesame"), "qq"};
            writers[i].token = ParseData<LoginData>(Connection(server).Post(login)).token;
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
