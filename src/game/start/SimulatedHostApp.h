#pragma once
#include "game/start/Platform.h"

// Stands in for the phone's app around the game on machines that have none: it signs in one player,
// pays every order, and does so after a moment, as if another app had come up meanwhile.
class SimulatedHostApp : public Tracked {
public:
    // Whom it signs in; without a name it makes one up and keeps it in the app's Storage.
    SimulatedHostApp(App& app, std::string account);

private:
    void Hear(const PlatformMessage& message);
    Task<> SignInByQQ();
    Task<> SignInByWechat();
    Task<> Pay(std::int32_t answerId);
    void Answer(std::int32_t id, std::int32_t result, const std::string& text = "");
    std::string Proof(std::string_view type) const;

    App& app;
    const std::string account;
};
