/*
 * Exchanges a login from another platform for an account on the game server; storing the result is
 * left to the caller.
 */
#include "game/account/Api.h"
#include "game/account/requests/SignInRequests.h"

static std::string TypeText(LoginType type) {
    switch (type) {
        case LoginType::WECHAT:
            return "wechat";
        case LoginType::QQ:
            return "qq";
        case LoginType::APPLE:
            return "apple";
        case LoginType::DOUYIN:
            return "douyin";
    }
    return "";
}

Task<Outcome<LoginData>> Api::Login(LoginType type, std::string openId, std::string token) {
    const LoginRequest ask{std::move(openId), std::move(token), TypeText(type)};
    // Sent as Nobody, since no player is signed in yet.
    Outcome<LoginData> login = co_await PostAsync(ask, Sender::Nobody);
    // A success without token or user id becomes Malformed, so callers can rely on both after a
    // success.
    if (login && (login.data.token.empty() || login.data.userId.empty()))
        co_return {Ending::Malformed};
    co_return login;
}

Task<Outcome<UserData>> Api::LoginWechatMini(std::string code) {
    return Ask<LoginWechatMiniRequest>(code);
}

Task<Outcome<UserData>> Api::LoginDouyinMini(std::string code) {
    return Ask<LoginDouyinMiniRequest>(code);
}
