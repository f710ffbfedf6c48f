#include "engine/core/Archive.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <fstream>

#include "engine/core/Files.h"

// File format: `magic`, an ArchiveHeader, the list of assets (an EntryHeader and a name for each),
// then the content of all assets.
static constexpr std::string_view magic = "ASSETS02";

namespace {

struct Head {
    std::uint64_t length, sum;
};

struct EntryHeader {
    std::uint64_t start, size, sum, nameLength;
};

// Computes a checksum that changes if any bit of the data changes. It processes eight bytes at a
// time, because players wait while assets are checked.
std::uint64_t Checksum(ByteView bytes) {
    constexpr std::uint64_t prime = 0x9e3779b97f4a7c15;
    std::uint64_t sum = bytes.size();
    for (; !bytes.empty(); bytes = bytes.subspan(std::min(bytes.size(), sizeof sum))) {
        std::uint64_t word = 0;
        std::memcpy(&word, bytes.data(), std::min(bytes.size(), sizeof word));
        sum = (sum ^ word) * prime;
        sum ^= sum >> 32;
    }
    return sum;
}

ByteView BytesOf(std::string_view text) { return std::as_bytes(std::span(text)); }

ByteView Map(const std::filesystem::path& file) {
    int handle = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat facts {};
    if (handle < 0 || fstat(handle, &facts) != 0) {
        if (handle >= 0) close(handle);
        throw ContentError(file.string() + ": cannot be read");
    }
    auto size = static_cast<std::size_t>(facts.st_size);
    void* start = size ? mmap(nullptr, size, PROT_READ, MAP_PRIVATE, handle, 0) : MAP_FAILED;
    close(handle);
    if (start == MAP_FAILED)
        throw ContentError(file.string() + ": is empty or cannot be mapped into memory");
    return {static_cast<const std::byte*>(start), size};
}

// Reads values one after the other from the list of assets in an archive.
class Reader {
public:
    Reader(ByteView bytes, const std::filesystem::path& file) : rest(bytes), file(file) {}

    std::string_view Text(std::uint64_t length) {
        if (length > rest.size())
            throw ContentError(file.string() + ": is incomplete: its list of assets is cut off");
        std::string_view text(reinterpret_cast<const char*>(rest.data()), length);
        rest = rest.subspan(length);
        return text;
    }

    bool IsAtEnd() const { return rest.empty(); }

    template <class T>
    T Take() {
        T value;
        std::memcpy(&value, Text(sizeof value).data(), sizeof value);
        return value;
    }

private:
    ByteView rest;
    const std::filesystem::path& file;
};

std::vector<Archive::Entry> ReadEntries(ByteView mapped, const std::filesystem::path& file) {
    Reader reader(mapped, file);
    if (mapped.size() < magic.size() || reader.Text(magic.size()) != magic)
        throw ContentError(file.string() + ": is not an asset archive of this version");
    const auto head = reader.Take<Head>();
    const ByteView list = BytesOf(reader.Text(head.length));
    if (Checksum(list) != head.sum)
        throw ContentError(file.string() + ": its list of assets is damaged");
    std::vector<Archive::Entry> entries;
    for (Reader places(list, file); !places.IsAtEnd();) {
        const auto place = places.Take<EntryHeader>();
        std::string_view name = places.Text(place.nameLength);
        if (place.start > mapped.size() || place.size > mapped.size() - place.start)
            throw ContentError(file.string() + ": is incomplete: it does not contain all of " +
                               std::string(name));
        entries.push_back({name, mapped.subspan(place.start, place.size), place.sum});
    }
    return entries;
}

}  // namespace

Archive::Archive(const std::filesystem::path& file) : file(file), mapped(Map(file)) {
    try {
        entries = ReadEntries(mapped, file);
    } catch (...) {
        munmap(const_cast<std::byte*>(mapped.data()), mapped.size());
        throw;
    }
}

Archive::~Archive() { munmap(const_cast<std::byte*>(mapped.data()), mapped.size()); }

std::optional<ByteView> Archive::Find(std::string_view asset) const {
    auto found = std::ranges::lower_bound(entries, asset, {}, &Entry::name);
    if (found == entries.end() || found->name != asset) return std::nullopt;
    found->isVerified = found->isVerified || Checksum(found->bytes) == found->checksum;
    if (!found->isVerified)
        throw ContentError(file.string() + ": " + std::string(asset) + " is damaged");
    return found->bytes;
}

void WriteArchive(const std::filesystem::path& archive, const std::vector<PackedFile>& files) {
    std::uint64_t start = magic.size() + sizeof(Head);
    for (const PackedFile& packed : files) start += sizeof(EntryHeader) + packed.asset.size();

    const auto textOf = [](const auto& value) {
        return std::string(reinterpret_cast<const char*>(&value), sizeof value);
    };
    std::string list;
    for (const PackedFile& packed : files) {
        const std::string bytes = GetFileContent(packed.file);
        list +=
            textOf(EntryHeader{start, bytes.size(), Checksum(BytesOf(bytes)), packed.asset.size()});
        list += packed.asset;
        start += bytes.size();
    }
    const std::filesystem::path aside = archive.string() + ".new";
    std::ofstream out(aside, std::ios::binary);
    out << magic << textOf(Head{list.size(), Checksum(BytesOf(list))}) << list;
    for (const PackedFile& packed : files) out << GetFileContent(packed.file);
    out.close();
    if (!out) throw ContentError(archive.string() + ": cannot be written");
    std::filesystem::rename(aside, archive);
}
