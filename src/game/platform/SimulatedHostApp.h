#pragma once
#include "game/platform/MiniContainer.h"
#include "game/platform/Platform.h"
#include "game/platform/Sdks.h"

enum class SimulatedPayment : std::int32_t { Paid = 0, Failed = -1, Cancelled = -2 };

// Returns the number of the order for which the game requests a payment.
std::string ParseOrderNumber(const PlatformMessage& request);

// Replaces the host app on machines that have none. It signs in one player and responds to every
// payment after a short delay, as if the player had been in another app. It also replaces the
// service for push notifications: it does not show them, but emits `notificationShown`.
class SimulatedHostApp : public WeakRefTarget, public PushBinding {
public:
    // `account` is the player who is signed in. If it is empty, a name is created at the first
    // start and stored in the app's Storage, with the key `accountKey`. On servers that use this
    // class, everybody who knows the name can sign in as this player, so it is impossible to guess.
    SimulatedHostApp(App& app, std::string account, SimulatedPayment simulatedPayment);

    static constexpr const char* accountKey = "hostAccount";

    void initPush(PushClient& client) override;
    void ShowNotification();  // does nothing before initPush was called
    Event<> notificationShown;

private:
    void OnMessage(const PlatformMessage& message);
    Task<> SignInByQQ();
    Task<> SignInByWechat();
    Task<> Pay(std::string order, std::int32_t responseId);
    void SendHostAppResponse(std::int32_t id, std::int32_t result, const std::string& text = "");
    std::string CreateSignInToken(std::string_view type) const;

    App& app;
    const std::string account;
    const SimulatedPayment simulatedPayment;
    PushClient* pushClient = nullptr;
};

// Returns the service for push notifications on this device: the browser's own one, or `host`.
PushBinding& ProvidePushBinding(App& app, SimulatedHostApp& host);

// Replaces the app in which a mini game runs. Like SimulatedHostApp, it responds to every payment
// after a short delay. The game server does not accept its code from Login for a sign-in.
class SimulatedContainerApp : public MiniContainer {
public:
    SimulatedContainerApp(App& app, Kind kind, SimulatedPayment simulatedPayment)
        : MiniContainer(kind), app(app), simulatedPayment(simulatedPayment) {}

    Task<std::string> Login() override;
    Task<int> Pay(MiniGamePayment payment) override;

private:
    App& app;
    const SimulatedPayment simulatedPayment;
};
