#include "tests/evening/Line.h"

void Line::Change() {
    slowest = Draw(2) * Draw(5) / 2.0;
    lost = Draw(3) * 5;
    isSilent = Draw(2);
    if (Draw(5) == 0) cutUntil = Outside::now + 3 + Draw(28);
}

void Line::Frame() {
    while (!onTheirWay.empty() && onTheirWay.begin()->first <= Outside::now)
        onTheirWay.extract(onTheirWay.begin()).mapped()();
}

static void Hear(const Line::Asker& asker, WebResponse answer) {
    if (const auto waiting = asker.lock(); waiting && !*waiting) *waiting = std::move(answer);
}

// A server that ends without an answer breaks it.
struct Connection {
    std::function<void()> tellAsker;
    ~Connection() {
        if (tellAsker) tellAsker();
    }
};

void Line::Carry(const WebRequest& asked, const Asker& asker) {
    constexpr std::string_view bearer = "authorization: Bearer ";
    const std::string path = asked.url.substr(asked.url.find('/', asked.url.find("//") + 2)),
                      token = asked.header.substr(std::min(bearer.size(), asked.header.size()));
    tell(path + " " + asked.body);
    Send(asker, [=, this, body = asked.body] {
        const Fate fate = fateOf(path);
        if (fate == Fate::IsLost) return Lose(asker);
        const std::shared_ptr<Connection> connection(new Connection{[=, this] {
            if (!asker.expired()) Lose(asker);
        }});
        const auto answer = [=, this](int status, std::string_view, std::string_view text) {
            connection->tellAsker = {};
            if (fate == Fate::LosesAnswer) return Lose(asker);
            Send(asker,
                 [=, this, said = WebResponse{status, std::string(text), "", server.clock.Now()}] {
                     tell(path + " -> " + said.body);
                     Hear(asker, said);
                 });
        };
        server.Serve({.method = "POST",
                      .path = path,
                      .token = token,
                      .body = body,
                      .isConnected = [asker] { return !asker.expired(); }},
                     answer);
    });
}

void Line::Send(const Asker& asker, std::function<void()> arrive) {
    const bool isLost = Draw(100) < lost || IsCut();
    onTheirWay.emplace(Outside::now + slowest * (50 + Draw(51)) / 100, [=, this] {
        if (IsCut()) lastCutAt = Outside::now;
        isLost || IsCut() ? Lose(asker) : arrive();
    });
}

void Line::Lose(const Asker& asker) const {
    if (!isSilent) Hear(asker, {.status = 502});
}

// --- the web, as the apps of this program know it

Web::Web(App& app) : app(app), transfers(nullptr) {}
Web::~Web() = default;

Task<WebResponse> Web::Get(const WebRequest& request) { return Send(*this, Method::Get, request); }
Task<WebResponse> Web::Post(const WebRequest& request) {
    return Send(*this, Method::Post, request);
}
Task<WebResponse> Web::Put(const WebRequest& request) { return Send(*this, Method::Put, request); }

Task<WebResponse> Web::Send(WeakRef<Web> web, Method, WebRequest request) {
    App& app = web->app;
    const auto answer = std::make_shared<std::optional<WebResponse>>();
    app.Get<WeakRef<Line>>()->Carry(request, answer);
    const double latest = app.loop.clock.realTime + request.timeout;
    co_await Until(app.loop, [&] { return *answer || app.loop.clock.realTime >= latest; });
    co_return answer->value_or(WebResponse{.failure = "nobody answers"});
}
