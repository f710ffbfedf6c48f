#pragma once
#include "engine/core/App.h"

// On phones the game runs inside a host app, which contains the phone's code for signing in, for
// payments and for the SDKs of other companies. Both sides send each other messages of this form.
// `messageId` is the kind of message. Responses have the same id as their request or, like
// PLATFORM_MESSAGE_ALIPAY_CALLBACK, one of their own. In most responses, `param1` is 0 if the
// request succeeded.
struct PlatformMessage {
    std::int32_t messageId = 0;                       // a PlatformMessageId
    std::int32_t param1 = 0, param2 = 0, param3 = 0;  // their meaning depends on `messageId`
    std::string stringParam1, stringParam2, stringParam3;
};

// The ids of the messages. This game does not use all of them. HostChatBridge.cpp shows the
// parameters of the chat messages that it handles.
enum PlatformMessageId : std::int32_t {
    PLATFORM_MESSAGE_QQLOGIN = 1,  // response: JSON with openId and token
    PLATFORM_MESSAGE_QQLOGOUT = 2,
    // The host app itself signs the player in at the game server. Response: the server's JSON.
    PLATFORM_MESSAGE_WECHATLOGIN = 3,
    PLATFORM_MESSAGE_WECHATLOGOUT = 4,
    PLATFORM_MESSAGE_WECHATNOINSTALLED = 5,
    // param1: time of the order; texts: id, signature and nonce of the order
    PLATFORM_MESSAGE_WECHATPAY = 21,
    PLATFORM_MESSAGE_WECHATPAY_CALLBACK = 22,  // param1: 0 paid, -1 failed, -2 cancelled
    PLATFORM_MESSAGE_ALIPAY = 23,              // text: the order
    PLATFORM_MESSAGE_ALIPAY_CALLBACK = 24,
    // The player has accepted the privacy policy: the host may start its SDKs.
    PLATFORM_MESSAGE_AWAKE = 25,
    // Reports a completed purchase to the host app. param1: price in yuan; text: product id
    PLATFORM_MESSAGE_APP_CONVERT_PURCHASE = 41,

    // Chat. In a response, param1 is 0 if the request succeeded. IM_UNREAD_COUNT and
    // IM_UNREAD_COUNT_CHANGED contain the number of unread messages instead.
    IM_LOGIN = 2001,
    IM_CONVERSATION_LIST = 2002,  // text: the conversations as JSON
    IM_CONVERSATION_GOTO = 2003,  // param2: user id; texts: name, photo, conversation id
    IM_MESSAGE_LIST = 2004,       // param2: 0 for the first page; text: the messages as JSON
    IM_LOGOUT = 2005,             // from the host app: the player has signed in on another device
    // param2: 1 if the player must see that sending has failed; param3: recipient; texts: message,
    // conversation id, error to show to the player
    IM_MESSAGE_SEND = 2006,
    IM_MESSAGE_CREATE = 2007,  // text: a message to send, as JSON
    IM_MESSAGE_SEND_CUSTOM = 2008,
    IM_UNREAD_COUNT = 2010,
    IM_CONVERSATION_READ = 2011,
    IM_CONVERSATION_DELETE = 2012,
    IM_CONVERSATION_NEW = 2013,
    IM_CONVERSATION_CHANGED = 2014,
    IM_UNREAD_COUNT_CHANGED = 2015,
    IM_MESSAGE_NEW = 2016,
    IM_CONVERSATION_DELETE_BY_USERID = 2017,
    IM_USER_INFO = 2018,
    IM_CUSTOM_BUSINESS = 2019,
    IM_CREATE_GROUP = 2020,
    IM_SET_GROUP_INFO = 2021,
    IM_GET_ONE_GROUP_INFO = 2022,
    IM_DISMISS_GROUP = 2023,
    IM_JOIN_GROUP_APPLY = 2024,
    IM_ACCEPT_GROUP_APPLY = 2025,
    IM_QUIT_GROUP = 2026,
    IM_KICK_MEMBER = 2027,
    IM_GET_GROUP_CONVERSATION = 2028,
    IM_DELETE_CONVERSATION_AND_DELETE_ALL_MESSAGE = 2029,
    IM_GET_HISTORY_MESSAGES = 2030,
    IM_CREATE_TEXT_MESSAGE = 2031,
    IM_SEND_MESSAGE = 2032,
    IM_IS_JOINED_GROUP = 2033,
    IM_ON_JOINED_GROUP_ADDED = 2034,
    IM_ON_JOINED_GROUP_DELETED = 2035,
    IM_ON_GROUP_APPLICATION_ADDED = 2036,
    IM_ON_GROUP_INFO_CHANGED = 2037,
    IM_ON_GROUP_DISMISSED = 2038,
    IM_ON_GROUP_APPLICATION_ACCEPTED = 2039,
    IM_CREATE_CUSTOM_MESSAGE = 2040,
    IM_APP_BACKGROUND = 2041,
    IM_SYNC_SERVER_FINISH = 2042,
};

// The game's connection to the host app. To receive its messages, listen to `messageReceived`.
class Platform : public WeakRefTarget {
public:
    explicit Platform(App& app) : app(app) {}

    // Sends a message to the host app. If this is empty, messages are dropped.
    std::function<void(const PlatformMessage&)> sendToHost;
    void SendMessageToHost(const PlatformMessage& message) const;
    // Sends a message and returns the first message that arrives with the id `responseId`. There is
    // no timeout. If there is no host app, the request fails at once.
    Task<PlatformMessage> SendRequest(PlatformMessage request, std::int32_t responseId);

    // Called by the host app. `json` must be an object with the fields MessageId and Param1 to
    // Param3, which are numbers in quotation marks, and StringParam1 to StringParam3, which are
    // texts or null. Anything else is ignored.
    void OnMessage(std::string_view json);
    // emitted for each message from the host app, before this class handles it
    Event<const PlatformMessage&> messageReceived;

    void SetForeground(bool isShown);     // false while the player uses another app
    double SecondsInForeground() const {  // since the player last returned to the game
        return isInForeground ? app.loop.clock.realTime - foregroundSince : 0;
    }

private:
    friend class ExternalAppTimeout;
    void HandleMessage(const PlatformMessage& message) const;

    App& app;
    bool isInForeground = true;
    double foregroundSince = 0;  // when the player returned from another app or started the game
};

// Decides when to stop waiting for a payment or sign-in in another app. That app may be missing on
// this phone, or the player may return without having paid or signed in.
class ExternalAppTimeout {
public:
    explicit ExternalAppTimeout(const Platform& platform);
    // Returns whether the game should stop waiting: because no other app has opened within a few
    // seconds, or because the player has returned to the game a second ago and the other app's
    // response has had time to arrive. Returns true only once for each of these events.
    bool ShouldStopWaitingForApp();

private:
    const Platform& platform;
    double deadline;
    double foregroundSince;  // last known value of `Platform::foregroundSince`
};
