#pragma once
#include <string>
#include <string_view>
#include <unordered_map>

struct evbuffer;
struct evbuffer_file_segment;

// Makes the buffer send the content of the file, without copying it.
void AppendFile(evbuffer* output, evbuffer_file_segment* file, bool isEncrypted);

// Keeps large responses in temporary files while they are sent, so that slow clients take up less
// memory. Clients that fetch the same content at the same time share one file.
class LargeResponseFiles {
public:
    static constexpr std::size_t minBytesToSendFromFile = 64 << 10;

    void AppendResponse(evbuffer* output, std::string_view response, bool isEncrypted);

private:
    std::unordered_map<std::string, evbuffer_file_segment*> responseFilesBySha256;
};
