#pragma once
#include <openssl/types.h>

#include <ctime>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

// The key pair with which the game server proves to push services who it is. A browser only accepts
// notifications from the server with the public key for which it has subscribed.
class PushKey {
public:
    // Derives the keys from a secret text. The same text always leads to the same keys.
    explicit PushKey(std::string_view secret);

    std::string GetPublicKey() const;  // in Base64 for URLs
    // Returns a token that proves this server's identity to one push service (VAPID, RFC 8292), as
    // the value of the header `Authorization`. `pushService` is such as https://push.example.org.
    // `contact` is a URL that shows who runs this server.
    std::string CreateAuthorization(std::string_view pushService, std::string_view contact,
                                    std::time_t expiresAt) const;

private:
    const std::shared_ptr<EVP_PKEY> key;
};

// Encrypts a text so that only one browser can read it (RFC 8291). `publicKey` and `secret` are the
// keys `p256dh` and `auth` of the browser's subscription. Returns nothing if they are invalid.
std::optional<std::string> EncryptForBrowser(std::string_view text, std::string_view publicKey,
                                             std::string_view secret);
