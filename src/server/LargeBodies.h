#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <string_view>

struct bufferevent;
struct evbuffer;
struct evhttp;
struct evhttp_connection;

// Requests are small, so that a crowd of strangers fills no memory. A few may bring more, each
// known by its first line, and of one owner only one at a time.
class LargeBodies {
public:
    void Guard(evhttp* http);  // which must end before this

    // Whose large request begins like this; 0 when it may not be large.
    std::function<std::int32_t(std::string_view method, std::string_view address)> ownerOf;

    void End(evhttp_connection* connection);  // it has come, or its connection is gone
    void Expire();                            // each second

private:
    void Look(evbuffer* arriving);

    struct Arrival {
        std::int32_t owner = 0;
        int seconds = 0;
    };
    // By what has arrived on them. The next connection at the same place takes an entry over.
    std::map<const evbuffer*, bufferevent*> connections;
    std::map<evhttp_connection*, Arrival> arrivals;
};
