#include <poll.h>

#include <algorithm>
#include <chrono>
#include <deque>

#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/NoticeRequests.h"
#include "game/account/requests/SignInRequests.h"
#include "game/account/requests/SocialRequests.h"
#include "tests/Mutate.h"
#include "tests/server/ServerProcess.h"

using Time = std::chrono::steady_clock;
using std::chrono::seconds;

namespace {

// A thousand phones that wait for notices all the time. Their connections are often lost.
class Crowd {
public:
    explicit Crowd(std::uint16_t port) : port(port) {
        for (int i = 0; i < 1'000; ++i) {
            const std::string name = "phone" + std::to_string(i);
            const LoginRequest login{name, PlatformToken("qq", name, "sesame"), "qq"};
            phones.push_back({DataOf<LoginData>(Connection(port).Post(login)).token});
        }
    }

    void Listen() {
        Phone& phone = phones[chance() % phones.size()];
        const auto now = Time::now();
        // A response has arrived, or the server has closed the connection.
        if (phone.line && IsAnswered(*phone.line)) {
            phone.line.reset();
            phone.listensFrom = now + seconds(chance() % 4);
        }
        if (phone.line && chance() % 40 == 0) Lose(std::move(phone.line));
        if (!phone.line && now >= phone.listensFrom) {
            phone.line = std::make_unique<Connection>(port);
            phone.line->Say(Connection::TextOf(AwaitNoticesRequest{}, phone.token));
        }
        while (!lost.empty() && now > lost.front().second) lost.pop_front();
    }

    // A stranger sends the first part of a large request. Then a player sends as many requests as
    // possible.
    void Flood() {
        auto stranger = std::make_unique<Connection>(port);
        stranger->Say("POST /api/login HTTP/1.1\r\nHost: a\r\nContent-Length: 4900000\r\n\r\n" +
                      std::string(200'000, 'a'));
        Lose(std::move(stranger));
        Connection flooder(port);
        for (int i = 0; i < 20; ++i) {
            flooder.Post(LikeRequest{2}, phones[0].token);
            flooder.Post(DislikeRequest{2}, phones[0].token);
        }
    }

    // Returns whether a random player's request gets a response. It is sent up to three times.
    bool IsServed() {
        const std::string& token = phones[chance() % phones.size()].token;
        const auto start = Time::now();
        std::string answer;
        for (int tries = 0; tries < 3 && answer.empty(); ++tries)
            answer = Connection(port).Post(InfoMeRequest{}, token);
        const double waited = std::chrono::duration<double>(Time::now() - start).count();
        longest = std::max(longest, waited);
        late += waited > 3;
        return !answer.empty();
    }

    std::mt19937 chance{1};
    double longest = 0;  // the slowest response, in seconds
    int late = 0;        // number of responses that took more than 3 seconds

private:
    struct Phone {
        std::string token;
        std::unique_ptr<Connection> line{};
        Time::time_point listensFrom{};
    };

    static bool IsAnswered(const Connection& line) {
        pollfd news{line.socket, POLLIN, 0};
        return poll(&news, 1, 0) > 0;
    }
    // Simulates a phone that has lost its connection: for 30 seconds, the server still sees it as
    // open.
    void Lose(std::unique_ptr<Connection> line) {
        lost.emplace_back(std::move(line), Time::now() + seconds(30));
    }

    const std::uint16_t port;
    std::vector<Phone> phones;
    std::deque<std::pair<std::unique_ptr<Connection>, Time::time_point>> lost;
};

}  // namespace

TEST_CASE("a thousand unstable clients all get responses during request floods") {
    const TestFolder folder;
    const Settings settings = TestSettings(folder);
    auto few = std::make_unique<FewFiles>(1024);
    ServerProcess server(folder.path, settings);
    few.reset();
    const FewFiles enough(8'000);

    Crowd crowd(server.port);
    const int before = server.Megabytes();
    int asked = 0, unserved = 0;
    while (asked < Rounds(2'000)) {
        crowd.Listen();
        if (crowd.chance() % 500 == 0) crowd.Flood();
        if (crowd.chance() % 5 > 0) continue;
        ++asked;
        unserved += !crowd.IsServed();
    }
    MESSAGE(asked, " requests, slowest response ", crowd.longest, " s; ", server.OpenFiles(),
            " open files; memory grew from ", before, " to ", server.Megabytes(), " MB");
    CHECK(unserved == 0);
    CHECK(crowd.late < 2);  // a busy machine may pause once
    CHECK(server.Megabytes() < 150);
    CHECK(server.End() == 0);
}
