#include <doctest/doctest.h>

#include "engine/core/Files.h"
#include "game/data/Data.h"
#include "game/platform/AnalyticsFile.h"
#include "game/platform/Platform.h"
#include "game/platform/Sdks.h"
#include "game/ui/Scenes.h"
#include "tests/SourceFolder.h"
#include "tests/account/HeadlessClient.h"
#include "tests/web/CannedServer.h"

struct PhoneWithHostApp : HeadlessClient {
    PhoneWithHostApp() : HeadlessClient("http://127.0.0.1:1") {}

    void SendFromHostApp(const std::string& id, const std::string& param1,
                         const std::string& lastField = "") {
        platform.OnMessage(R"({"MessageId":")" + id + R"(","Param1":")" + param1 +
                           R"(","Param2":"0","Param3":"0","StringParam1":"a","StringParam2":null)" +
                           (lastField.empty() ? R"(,"StringParam3":""})" : lastField));
    }

    Scenes& scenes = app.Provide<Scenes>(app);
    Platform& platform = app.Provide<Platform>(app);
};

TEST_CASE_FIXTURE(
    PhoneWithHostApp,
    "valid messages from the app around the game are passed on, and broken ones are ignored") {
    std::vector<std::int32_t> messageIds;
    platform.messageReceived.Listen(app, [&](const PlatformMessage& message) {
        messageIds.push_back(message.messageId);
        // The event is emitted before the game shows its own toast about the message.
        CHECK(shownMessages.toasts.empty());
    });
    for (const char* malformed : {"", "null", "[]", "{", R"({"MessageId":"3"})"})
        platform.OnMessage(malformed);
    SendFromHostApp("3", "0", "}");      // the message ends before the field StringParam3
    SendFromHostApp("3", "one");         // not a number
    SendFromHostApp("3000000000", "0");  // out of range
    CHECK(messageIds.empty());

    SendFromHostApp("4", "0");
    SendFromHostApp("5", "1");
    SendFromHostApp("5", "0");
    CHECK(messageIds == std::vector{4, 5, 5});
    CHECK(shownMessages.toasts == std::vector<std::string>{"没有安装微信……"});
}

TEST_CASE_FIXTURE(
    PhoneWithHostApp,
    "the first message with a request's number is the response of the app around the game") {
    int requestedId = 0;
    platform.sendToHost = [&](const PlatformMessage& request) {
        requestedId = request.messageId;
        SendFromHostApp("22", "-2");  // the response arrives before SendRequest returns
    };
    const PlatformMessage paymentRequest{.messageId = PLATFORM_MESSAGE_WECHATPAY};
    Task<PlatformMessage> response =
        platform.SendRequest(paymentRequest, PLATFORM_MESSAGE_WECHATPAY_CALLBACK);
    CHECK(requestedId == 21);
    SendFromHostApp("22", "0");
    CHECK(Await(std::move(response)).param1 == -2);
}

TEST_CASE_FIXTURE(PhoneWithHostApp, "each SDK is initialised once, even if another one fails") {
    struct SdkRecorder : AnalyticsSdk, PushBinding {
        void InitCrashReporter() override { recordedCalls += "crashes "; }
        void SetUser(const std::string& userId) override {
            recordedCalls += "user " + userId + " ";
        }
        void ForgetSignedInUser() override { recordedCalls += "nobody "; }
        void initPush(PushClient&) override { throw std::runtime_error("no plug-in"); }
        std::string recordedCalls;
    } sdk;
    app.log.enable = false;
    app.Provide<Settings>(SourceFolder() / "content/Settings.txt", "");
    app.Provide<PushClient>(app, sdk);
    auto& analytics = app.Provide<Analytics>(app, sdk);
    platform.sendToHost = [&](const PlatformMessage& message) {
        sdk.recordedCalls += std::to_string(message.messageId) + " ";
    };
    AwakeSDK(app);
    AwakeSDK(app);
    CHECK(sdk.recordedCalls == "25 crashes ");

    analytics.SetUser("1");
    analytics.SetUser("2");
    api.Logout();
    analytics.SetUser("3");
    CHECK(sdk.recordedCalls == "25 crashes user 1 nobody user 3 ");
}

TEST_CASE("the address for push notifications is sent once for each sign-in") {
    struct PushRecorder : PushBinding {
        bool isPushTurnOn() const override { return isAllowed; }
        void turnOnPush() override { ++requestCount; }
        bool isAllowed = false;
        int requestCount = 0;
    } binding;
    const std::string success = CannedServer::MakeResponse(R"({"code":200})");
    CannedServer server({success, success, success, success});
    HeadlessClient phone(server.Address());
    PushClient push(phone.app, binding);
    const auto waitForRequests = [&](std::size_t count) {
        for (int i = 0; i < 60'000 && server.ReceivedRequests().size() < count; ++i) phone.Frame();
        for (int i = 0; i < 20; ++i) phone.Frame();
        return server.ReceivedRequests().size();
    };
    push.SubmitClientId();
    CHECK(waitForRequests(0) == 0);
    // The push service sends the device's ID after the game has first tried to submit this ID to
    // the game server.
    push.OnReceiveClientId("device");
    push.SubmitClientId();
    CHECK(waitForRequests(1) == 1);
    // The player is only asked for permission after their first message.
    CHECK(binding.requestCount == 0);
    push.TurnOnPush();
    push.TurnOnPush();
    push.OnReceiveClientId("new ID of the device");
    CHECK(waitForRequests(2) == 2);

    binding.isAllowed = true;
    phone.api.Logout();
    CHECK(waitForRequests(2) == 2);
    push.SubmitClientId();
    CHECK(waitForRequests(3) == 3);
    CHECK(binding.requestCount == 2);
}

TEST_CASE("without an analytics service, events are written to a file") {
    const TestFolder folder;
    AnalyticsFile sdk(folder.path);
    sdk.SetUser("7");
    sdk.TrackPurchase("7_1", "60MoonDust", 600, "wechat");
    const std::string fileContent = GetFileContent(folder.path / "Analytics.txt");
    CHECK(fileContent.find(" login 7\n") != fileContent.npos);
    CHECK(fileContent.find(" charge 7_1 60MoonDust 600 wechat\n") != fileContent.npos);
}
