#pragma once
#include "game/platform/MiniContainer.h"
#include "game/platform/Platform.h"
#include "game/platform/Sdks.h"

// What the player does when asked for money.
enum class SimulatedPayment : std::int32_t { Paid = 0, Failed = -1, Cancelled = -2 };

// The number of the order that the game wants to be paid.
std::string ParseOrderNumber(const PlatformMessage& question);

// Stands in for the phone's app around the game on machines that have none: it signs in one player
// and answers to every order, after a moment, as if another app had come up meanwhile. The device
// also has an id for notifications, of which it shows no more than that there is one.
class SimulatedHostApp : public WeakRefTarget, public PushBinding {
public:
    // Whom it signs in; without a name it makes one up and keeps it in the app's Storage.
    SimulatedHostApp(App& app, std::string account, SimulatedPayment payer);

    void initPush(PushClient& client) override;
    void Notify();  // once the player has consented to notifications
    Event<> notified;

private:
    void OnMessage(const PlatformMessage& message);
    Task<> SignInByQQ();
    Task<> SignInByWechat();
    Task<> Pay(std::string order, std::int32_t answerId);
    void Answer(std::int32_t id, std::int32_t result, const std::string& text = "");
    std::string CreateSignInToken(std::string_view type) const;

    App& app;
    const std::string account;
    const SimulatedPayment simulatedPayment;
    PushClient* push = nullptr;
};

// The same for a mini game's container.
class SimulatedContainer : public MiniContainer {
public:
    SimulatedContainer(App& app, Kind kind, SimulatedPayment payer)
        : MiniContainer(kind), app(app), simulatedPayment(payer) {}

    Task<std::string> Login() override;
    Task<int> Pay(MiniPayment payment) override;

private:
    App& app;
    const SimulatedPayment simulatedPayment;
};
