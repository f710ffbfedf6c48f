#pragma once
#include "engine/core/App.h"

// Interfaces to services of other companies on a phone. The functions of these base classes do
// nothing, for machines without such services.

// Counts players and purchases, and reports crashes.
class AnalyticsSdk {
public:
    virtual ~AnalyticsSdk() = default;
    // Starts the analytics service. The player must have accepted the privacy policy before.
    virtual void Init(const std::string& clientId, const std::string& channel,
                      const std::string& gameVersion, bool isMainland);
    virtual void InitCrashReporter();
    virtual void SetUser(const std::string& userId);
    virtual void ForgetSignedInUser();
    // Reports a purchase. `fen` is its price in 0.01 yuan; `payment` is "wechat" or "alipay".
    virtual void TrackPurchase(const std::string& order, const std::string& product, int fen,
                               const std::string& payment);
};

class PushClient;
// The phone's service for notifications while the game is not open. So far the game only calls
// initPush, isPushTurnOn, turnOnPush and turnOffPush.
class PushBinding {
public:
    virtual ~PushBinding() = default;
    virtual void initPush(PushClient&) {}
    virtual void setPushMode(bool /*turnOn*/) {}
    virtual std::string getVersion() const { return ""; }
    virtual std::string getClientId() const { return ""; }
    virtual bool isPushTurnOn() const { return false; }  // whether the player allows notifications
    // Requests an ID for notifications. If necessary, first asks the player for permission.
    virtual void turnOnPush() {}
    virtual void turnOffPush() {}  // makes the ID invalid
    // Labels this device. The push service can send a message to all devices that have the same
    // tag.
    virtual bool setTag(const std::string& /*tags*/) { return false; }
    // Gives this device a name, with which the push service can send a message to it only.
    virtual bool bindAlias(const std::string& /*alias*/) { return false; }
    virtual bool unBindAlias(const std::string& /*alias*/) { return false; }
};

struct AppleId {
    std::string userId, idToken;
    std::string error;  // why the sign-in failed; empty if it succeeded
};
class AppleSignIn {  // works on iPhones only
public:
    virtual ~AppleSignIn() = default;
    virtual bool CanSignInWithApple() const { return false; }
    virtual Task<AppleId> SignIn();
};

class Analytics : public WeakRefTarget {
public:
    explicit Analytics(App& app, AnalyticsSdk& sdk);

    void Init();  // only the first call has an effect
    // Only the first call after each sign-in has an effect.
    void SetUser(const std::string& userId);

private:
    App& app;
    AnalyticsSdk& sdk;
    bool hasInited = false, hasSetUserId = false;
};

// Sends the device's id for notifications to the game server.
class PushClient : public WeakRefTarget {
public:
    PushClient(App& app, PushBinding& pushBinding);

    void InitPush() { pushBinding.initPush(*this); }
    // Sends the device's id for notifications to the game server, once for each sign-in: now, or as
    // soon as the device has an id.
    void SubmitClientId();
    // Turns on notifications. The phone may ask the player for permission, so the player must know
    // what the notifications are about.
    void TurnOnPush();
    // Turns off notifications. Call this if the player signs out or has deleted the account, but
    // not if they are signed out because they use another phone, too.
    void TurnOffPush() { pushBinding.turnOffPush(); }
    // The player has tapped a notification. The text is the ID of the friend who has written,
    // `guild` for messages in the guild's chat, or `team` if a friend has joined the team.
    Event<const std::string&> notificationTapped;

    // The push service of the phone calls these functions through PushBinding.
    void OnReceiveClientId(const std::string& id);
    void OnReceiveMessage(const std::string& payload) const;
    void OnNotificationMessageArrived(const std::string& notification) const;
    void OnNotificationMessageClicked(const std::string& notification);

private:
    void SendClientId();

    App& app;
    PushBinding& pushBinding;
    std::string clientId;
    bool mustSendClientId = false;   // the player has signed in, so the server needs the id
    bool hasUpdateClientId = false;  // the id was sent to the game server
    bool hasTurnedOnPush = false;    // since the player has signed in
};

// Starts the SDKs for notifications and analytics, and those of the host app. Call this once the
// player has accepted the privacy policy. Later calls do nothing. If one SDK fails, the others are
// still started.
void AwakeSDK(App& app);

// Signs the player out and opens the screen for signing in.
void Logout(App& app);
