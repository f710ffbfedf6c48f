#include "game/account/Api.h"
#include "game/account/requests/AccountRequests.h"
#include "game/platform/SimulatedHostApp.h"

// These functions are defined in PushService.js.
extern "C" {
void InitPush();
bool IsPushAllowed();
void SubscribeToPush(const char* serverKey);  // may first ask the player for permission
void UnsubscribeFromPush();
char* TakePushSubscription();
char* TakeTappedNotification();
}

namespace {

// Browsers deliver notifications by Web Push. They show them with serviceWorker.js, even if the
// page is closed. The player's ID for notifications is the browser's subscription, as JSON.
class BrowserPushBinding : public WeakRefTarget, public PushBinding {
public:
    explicit BrowserPushBinding(App& app) : app(app) {}

    void initPush(PushClient& pushClient) override {
        client = &pushClient;
        InitPush();
        app.loop.Run(*this, ReportEvents());
    }
    bool isPushTurnOn() const override { return IsPushAllowed(); }
    void turnOnPush() override { app.loop.Run(*this, Subscribe()); }
    void turnOffPush() override {
        UnsubscribeFromPush();
        if (client) client->OnReceiveClientId("");
    }

private:
    using Text = std::unique_ptr<char, decltype(&std::free)>;

    Task<> ReportEvents() {
        while (true) {
            if (const Text subscription{TakePushSubscription(), std::free})
                client->OnReceiveClientId(subscription.get());
            if (const Text target{TakeTappedNotification(), std::free})
                client->OnNotificationMessageClicked(target.get());
            co_await NextFrame(app.loop);
        }
    }

    Task<> Subscribe() {
        const auto serverKey = co_await app.Get<Api>().Call<PushKeyRequest>();
        if (serverKey) SubscribeToPush(serverKey.data.content.c_str());
    }

    App& app;
    PushClient* client = nullptr;  // null until the player has accepted the privacy policy
};

}  // namespace

PushBinding& ProvidePushBinding(App& app, SimulatedHostApp&) {
    return app.Provide<PushBinding, BrowserPushBinding>(app);
}
