#include "game/account/requests/SignInRequests.h"

#include "engine/encoding/Encoding.h"

std::string PlatformToken(std::string_view type, std::string_view openId, std::string_view key) {
    return HMAC_SHA1(std::string(type) + ":" + std::string(openId), key);
}
