#include "game/account/Api.h"

#include "engine/core/Storage.h"
#include "engine/core/WorldTime.h"
#include "engine/records/Json.h"
#include "engine/records/RecordError.h"

Api::Api(App& app, std::string host) : host(std::move(host)), app(app), data(app.Get<Data>()) {}

Task<Api::Received> Api::Post(std::string_view path, std::string form, Sender sender) {
    return Entrust(app.loop, *this, Send(std::string(path), std::move(form), sender));
}

namespace {

struct Envelope {
    std::int32_t code = 0;
    std::string message;
    RECORD(Envelope, code, message)
};

}  // namespace

Task<Api::Received> Api::Send(std::string path, std::string form, Sender sender) {
    app.log.LogDebug("SERVER API: " + path);
    WebRequest request(host + path, std::move(form));
    request.secondsAllowed = secondsAllowed;
    if (sender == Sender::Player)
        request.header = "authorization: Bearer " + app.Get<Storage>().GetString("token");
    WebAnswer answer = co_await app.Get<Web>().Post(request);
    // Days can be moved while the game is being made.
    if (!data.isProduction && answer.date) app.Get<WorldTime>().Follow(*answer.date);
    if (!answer.IsWhole()) {
        app.log.LogDebug("下载失败：" + path + " " + answer.failure);
        co_return {};
    }

    Envelope envelope;
    if (!ReadData(answer.body, records::typeOf<Envelope>, &envelope) || envelope.code == 0) {
        app.log.LogDebug(path + ": answered by no game server");
        co_return {Ending::Malformed};
    }
    if (envelope.code != 200) app.log.LogDebug(path + ": refused, " + envelope.message);
    const Ending ending = envelope.code == 200 ? Ending::Answered : Ending::Refused;
    co_return {ending, envelope.code, std::move(envelope.message), std::move(answer.body)};
}

bool Api::ReadData(const std::string& body, const records::Type& type, void* content) {
    try {
        records::ReadJson(body, type, content);
        return true;
    } catch (const records::RecordError&) {
        return false;
    }
}

Task<Outcome<int>> Api::Number(Task<Outcome<BasicClass>> asked) {
    const Outcome<BasicClass> answer = co_await asked;
    co_return {answer.ending, answer.code, answer.message, int(answer.data.Number().value_or(0))};
}

void Api::GoInTurn(std::function<Task<Outcome<>>()> ask) {
    turns.push_back(std::move(ask));
    if (turns.size() == 1) app.loop.Run(*this, TakeTurns());
}

// What has not left yet must not reach the account of whoever signs in next.
void Api::ForgetTurns() {
    if (turns.size() > 1) turns.erase(std::next(turns.begin()), turns.end());
}

Task<> Api::TakeTurns() {
    for (; !turns.empty(); turns.pop_front()) {
        Task<Outcome<>> asked = turns.front()();
        (void)co_await asked;
    }
}
