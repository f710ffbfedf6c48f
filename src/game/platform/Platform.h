#pragma once
#include "engine/core/App.h"

// On a phone the game runs inside an app that has the phone's own code: for signing in, paying and
// starting what others have made. Both sides send each other messages of one shape. An answer may
// have its question's number or one of its own, and 0 as its first parameter means success.
struct PlatformMessage {
    std::int32_t messageId = 0, param1 = 0, param2 = 0, param3 = 0;
    std::string stringParam1, stringParam2, stringParam3;
};

// What isn't used is 0 or empty.
enum PlatformMessageId : std::int32_t {
    PLATFORM_MESSAGE_QQLOGIN = 1,  // answer: JSON with openId and token
    PLATFORM_MESSAGE_QQLOGOUT = 2,
    PLATFORM_MESSAGE_WECHATLOGIN = 3,  // answer: what the game server said to the sign-in
    PLATFORM_MESSAGE_WECHATLOGOUT = 4,
    PLATFORM_MESSAGE_WECHATNOINSTALLED = 5,
    PLATFORM_MESSAGE_WECHATPAY = 21,           // time of the order; its id, signature and nonce
    PLATFORM_MESSAGE_WECHATPAY_CALLBACK = 22,  // 0 paid, -1 failed, -2 cancelled
    PLATFORM_MESSAGE_ALIPAY = 23,              // the order
    PLATFORM_MESSAGE_ALIPAY_CALLBACK = 24,
    PLATFORM_MESSAGE_AWAKE = 25,                 // the player has consented: it may start its SDKs
    PLATFORM_MESSAGE_APP_CONVERT_PURCHASE = 41,  // amount in yuan; product

    // Chat. The first parameter of answers is 0 when it went well.
    IM_LOGIN = 2001,
    IM_CONVERSATION_LIST = 2002,  // conversations
    IM_CONVERSATION_GOTO = 2003,  // -, user; name, picture, conversation
    IM_MESSAGE_LIST = 2004,       // -, 0 for the first page; messages
    IM_LOGOUT = 2005,             // somebody signed in elsewhere
    IM_MESSAGE_SEND = 2006,       // -, 1 when it failed for good, to whom; message, conversation
    IM_MESSAGE_CREATE = 2007,     // to whom; message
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

// This side of the bridge. Whoever waits for a message listens to all of them. Clients say whether
// the player sees the game or another app.
class Platform : public WeakRefTarget {
public:
    explicit Platform(App& app) : app(app) {}

    // What takes our messages; without one they are dropped.
    std::function<void(const PlatformMessage&)> host;
    void SendMessageToHost(const PlatformMessage& message) const;
    // Sends it and waits for the first message with that number, however long it takes. Without a
    // host, that is a failure at once.
    Task<PlatformMessage> SendRequest(PlatformMessage question, std::int32_t answerId);

    // The host calls this with a JSON object of seven texts. Others are dropped.
    void OnMessage(std::string_view json);
    Event<const PlatformMessage&> messagesEvent;  // before we act on it ourselves

    void SetForeground(bool isShown);
    double SecondsInForeground() const {  // since the last return
        return isInForeground ? app.loop.clock.realTime - foregroundSince : 0;
    }

private:
    friend class ExternalAppTimeout;
    void HandleMessage(const PlatformMessage& message) const;

    App& app;
    bool isInForeground = true;
    double foregroundSince = 0;  // from another app, or when the game was started
};

// For a player whom we send to another app. It may be missing on this phone, and they may come back
// without having done there what we wait for: then they are to go on here.
class ExternalAppTimeout {
public:
    explicit ExternalAppTimeout(const Platform& platform);
    // Once, when no app has come up after some seconds, and once shortly after each return, as an
    // answer comes with the player.
    bool HasExpired();

private:
    const Platform& platform;
    double due, foregroundSince;
};
