#include "game/platform/Platform.h"

#include <limits>
#include <nlohmann/json.hpp>

#include "engine/core/Numbers.h"
#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/platform/Sdks.h"

void Platform::SendMessageToHost(const PlatformMessage& message) const {
    if (sendToHost) sendToHost(message);
}

Task<PlatformMessage> Platform::SendRequest(PlatformMessage request, std::int32_t responseId) {
    if (!sendToHost) co_return {.messageId = responseId, .param1 = -1};
    struct : WeakRefTarget {
        std::optional<PlatformMessage> message;
    } response;
    messageReceived.Listen(response, [&response, responseId](const PlatformMessage& message) {
        if (message.messageId == responseId && !response.message) response.message = message;
    });
    SendMessageToHost(request);
    co_await Until(app.loop, [&response] { return response.message.has_value(); });
    co_return *response.message;
}

void Platform::SetForeground(bool isShown) {
    if (!std::exchange(isInForeground, isShown) && isShown)
        foregroundSince = app.loop.clock.realTime;
}

ExternalAppTimeout::ExternalAppTimeout(const Platform& platform)
    : platform(platform), foregroundSince(platform.foregroundSince) {
    constexpr double launchTimeout = 6;
    deadline = platform.app.loop.clock.realTime + launchTimeout;
}

bool ExternalAppTimeout::ShouldStopWaitingForApp() {
    constexpr double returnTimeout = 1;
    const double now = platform.app.loop.clock.realTime;
    if (std::exchange(foregroundSince, platform.foregroundSince) != platform.foregroundSince)
        deadline = now + returnTimeout;
    if (!platform.isInForeground || now < deadline) return false;
    deadline = std::numeric_limits<double>::infinity();
    return true;
}

static bool ReadNumber(const nlohmann::json& message, const char* key, std::int32_t& number) {
    const auto found = message.find(key);
    if (found == message.end() || !found->is_string()) return false;
    const auto& text = found->get_ref<const std::string&>();
    const auto read = ReadNumber<std::int32_t>(text);
    number = read.value_or(0);
    return read.has_value();
}

static bool ReadText(const nlohmann::json& message, const char* key, std::string& text) {
    const auto found = message.find(key);
    if (found == message.end() || !(found->is_string() || found->is_null())) return false;
    if (found->is_string()) text = *found;
    return true;
}

void Platform::OnMessage(std::string_view json) {
    const auto parsed = nlohmann::json::parse(json, nullptr, false);
    if (parsed.is_null()) return;
    PlatformMessage message;
    const bool isComplete = parsed.is_object() &&
                            ReadNumber(parsed, "MessageId", message.messageId) &&
                            ReadNumber(parsed, "Param1", message.param1) &&
                            ReadNumber(parsed, "Param2", message.param2) &&
                            ReadNumber(parsed, "Param3", message.param3) &&
                            ReadText(parsed, "StringParam1", message.stringParam1) &&
                            ReadText(parsed, "StringParam2", message.stringParam2) &&
                            ReadText(parsed, "StringParam3", message.stringParam3);
    if (!isComplete)
        return app.log.LogWarning(
            "ignored a message from the host app, in which the game runs: "
            "it must be a JSON object with MessageId, Param1, Param2, Param3 (numbers in quotation "
            "marks) and StringParam1, StringParam2, StringParam3 (texts)");
    messageReceived.Emit(message);
    HandleMessage(message);
}

// Handles the messages to which the game must react on every screen.
void Platform::HandleMessage(const PlatformMessage& message) const {
    switch (message.messageId) {
        case PLATFORM_MESSAGE_WECHATNOINSTALLED:
            if (message.param1 == 0) ToastPlayer(app, "没有安装微信……");
            break;
        case IM_LOGOUT:
            Logout(app);
            break;
        case IM_MESSAGE_SEND:
        case IM_MESSAGE_SEND_CUSTOM:
            if (message.param1 == 0) app.Get<Api>().SendInBackground<PushRequest>(message.param3);
            if (message.param1 != 0 && message.param2 == 1 && !message.stringParam3.empty())
                if (auto* screen = app.Find<MessageDisplay>()) screen->Alert(message.stringParam3);
            break;
        default:
            break;
    }
}
