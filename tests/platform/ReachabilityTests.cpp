#include <doctest/doctest.h>

#include "game/platform/Reachability.h"

TEST_CASE("the host name is found in every form of server address") {
    const auto hasNetwork = [](const char* server) {
        return ServerReachability(server).HasNetwork();
    };
    // A host name that only has hexadecimal digits must not be mistaken for an IP address.
    CHECK(hasNetwork("http://cafe.de:8010") == hasNetwork("http://example.org:8010"));
    CHECK(hasNetwork("[::1]:8010") == hasNetwork("http://[::1]:8010"));
}
