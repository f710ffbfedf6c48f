#pragma once
#include "engine/core/App.h"

// What others have made and the phone brings along. These do nothing, as on machines without them.
class AnalyticsSdk {  // counts players and purchases, and reports crashes
public:
    virtual ~AnalyticsSdk() = default;
    virtual void Init(const std::string& clientId, const std::string& channel,
                      const std::string& gameVersion, bool isMainland);
    virtual void InitCrashReporter();
    virtual void SetUser(const std::string& userId);
    virtual void ClearUser();
    // A purchase, in hundredths of a yuan, by "wechat" or "alipay".
    virtual void TrackPurchase(const std::string& order, const std::string& product, int fen,
                               const std::string& payment);
};

class PushClient;
// Notifications while the game isn't open. So far only initPush is called; the adapter of a service
// also answers the others, for a page where players choose what they want to hear.
class PushBinding {
public:
    virtual ~PushBinding() = default;
    virtual void initPush(PushClient&) {}
    virtual void setPushMode(bool /*turnOn*/) {}
    virtual std::string getVersion() const { return ""; }
    virtual std::string getClientId() const { return ""; }
    virtual bool isPushTurnOn() const { return false; }
    virtual void turnOnPush() {}
    virtual void turnOffPush() {}
    virtual bool setTag(const std::string& /*tags*/) { return false; }
    virtual bool bindAlias(const std::string& /*alias*/) { return false; }
    virtual bool unBindAlias(const std::string& /*alias*/) { return false; }
};

struct AppleId {
    std::string userId, idToken;
    std::string error;  // why there is none
};
class AppleSignIn {  // on iPhones
public:
    virtual ~AppleSignIn() = default;
    virtual bool IsAvailable() const { return false; }
    virtual Task<AppleId> SignIn();
};

class Analytics : public WeakRefTarget {
public:
    explicit Analytics(App& app, AnalyticsSdk& sdk);

    void Init();                              // once
    void SetUser(const std::string& userId);  // once for each sign-in

private:
    App& app;
    AnalyticsSdk& sdk;
    bool hasInited = false, hasSetUserId = false;
};

// The device has an id by which the game server reaches it.
class PushClient : public WeakRefTarget {
public:
    PushClient(App& app, PushBinding& binding);

    void InitPush() { binding.initPush(*this); }
    // Tells the game server the id, once for each sign-in: now, or as soon as there is one.
    void SubmitClientId();

    // The binding calls these.
    void OnReceiveClientId(const std::string& id);
    void OnReceiveMessage(const std::string& payload) const;
    void OnNotificationMessageArrived(const std::string& notification) const;
    void OnNotificationMessageClicked(const std::string& notification) const;

private:
    void Send();

    App& app;
    PushBinding& binding;
    std::string clientId;
    bool isSubmitRequested = false, hasUpdateClientId = false;
};

// Starts them, and those of the host app, once the player has consented. Later calls do nothing;
// one that fails keeps no other from starting.
void AwakeSDK(App& app);

// The player leaves, and signs in anew.
void Logout(App& app);
