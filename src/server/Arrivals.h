#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string_view>
#include <vector>

struct bufferevent;
struct evbuffer;
struct evhttp;
struct evhttp_connection;

// Requests that have not come whole yet. They are small, and together they have a limit, too, so
// that a crowd of strangers fills no memory. A few may bring more, each known by its first line, as
// long as there is room for it.
class Arrivals {
public:
    // For the bytes of a large request, until nobody holds it any more.
    using Room = std::shared_ptr<const std::size_t>;

    void Guard(evhttp* http);  // which must end before this

    // Whose large request begins like this; 0 when it may not be large. An owner's next one ends
    // the one before: its line may have been lost.
    std::function<std::int32_t(std::string_view method, std::string_view address)> ownerOfLarge;

    Room End(evhttp_connection* connection);  // it has come; whoever keeps its content keeps this
    void Expire();                            // each second

private:
    struct Arrival {
        std::size_t bytes = 0;
        int seconds = 0;
        std::int32_t owner = 0;     // of one that may be large
        std::size_t announced = 0;  // bytes, of such a one
        Room room;                  // for them, once it has brought more than a small one
        std::ptrdiff_t ahead = 0;   // bytes, of what the slowest line would have brought
    };
    void Note(evbuffer* arriving, std::size_t added);
    void LetBeLarge(evhttp_connection* connection, std::int32_t owner, std::size_t bytes);
    bool HasRoom(std::size_t bytes);
    static void Break(evhttp_connection* connection, Arrival& arrival);
    std::size_t BytesWithin(int seconds) const;

    // By what has arrived on them. The next connection at the same place takes an entry over.
    std::map<const evbuffer*, bufferevent*> connections;
    std::map<evhttp_connection*, Arrival> arrivals;
    std::vector<std::weak_ptr<const std::size_t>> rooms;
};
