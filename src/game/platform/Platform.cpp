#include "game/platform/Platform.h"

#include <limits>
#include <nlohmann/json.hpp>

#include "engine/core/Numbers.h"
#include "game/account/Api.h"
#include "game/account/requests/SocialRequests.h"
#include "game/ui/Scenes.h"

void Platform::SendMessageToHost(const PlatformMessage& message) const {
    if (host) host(message);
}

Task<PlatformMessage> Platform::SendRequest(PlatformMessage question, std::int32_t answerId) {
    if (!host) co_return {.messageId = answerId, .param1 = -1};
    struct : WeakRefTarget {
        std::optional<PlatformMessage> message;
    } answer;
    messagesEvent.Listen(answer, [&answer, answerId](const PlatformMessage& message) {
        if (message.messageId == answerId && !answer.message) answer.message = message;
    });
    SendMessageToHost(question);
    co_await Until(app.loop, [&answer] { return answer.message.has_value(); });
    co_return *answer.message;
}

void Platform::SetForeground(bool isShown) {
    if (!std::exchange(isInForeground, isShown) && isShown)
        foregroundSince = app.loop.clock.realTime;
}

ExternalAppTimeout::ExternalAppTimeout(const Platform& platform)
    : platform(platform), foregroundSince(platform.foregroundSince) {
    constexpr double launchTimeout = 6;
    due = platform.app.loop.clock.realTime + launchTimeout;
}

bool ExternalAppTimeout::HasExpired() {
    constexpr double returnTimeout = 1;
    const double now = platform.app.loop.clock.realTime;
    if (std::exchange(foregroundSince, platform.foregroundSince) != platform.foregroundSince)
        due = now + returnTimeout;
    if (!platform.isInForeground || now < due) return false;
    due = std::numeric_limits<double>::infinity();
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
    const auto read = nlohmann::json::parse(json, nullptr, false);
    if (read.is_null()) return;
    PlatformMessage message;
    const bool isWhole = read.is_object() && ReadNumber(read, "MessageId", message.messageId) &&
                         ReadNumber(read, "Param1", message.param1) &&
                         ReadNumber(read, "Param2", message.param2) &&
                         ReadNumber(read, "Param3", message.param3) &&
                         ReadText(read, "StringParam1", message.stringParam1) &&
                         ReadText(read, "StringParam2", message.stringParam2) &&
                         ReadText(read, "StringParam3", message.stringParam3);
    if (!isWhole)
        return app.log.LogWarning(
            "ignored a message from the host app: it must be a JSON object with seven texts");
    messagesEvent.Emit(message);
    HandleMessage(message);
}

// Handles the messages that concern the whole game. Chat screens listen to `messagesEvent`
// themselves.
void Platform::HandleMessage(const PlatformMessage& message) const {
    switch (message.messageId) {
        case PLATFORM_MESSAGE_WECHATNOINSTALLED:
            if (message.param1 == 0) ToastPlayer(app, "没有安装微信……");
            break;
        case IM_LOGOUT:
            app.Get<Scenes>().GoScene(LoadType::LOGIN);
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
