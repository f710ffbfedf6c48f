#include <doctest/doctest.h>

#include "game/platform/Reachability.h"

TEST_CASE("a host name of hexadecimal letters is not an IP address") {
    const auto hasNetwork = [](const char* server) {
        return ServerReachability(server).HasNetwork();
    };
    CHECK(hasNetwork("http://cafe.de:8010") == hasNetwork("http://example.org:8010"));
}
