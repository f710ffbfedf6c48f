#include "engine/core/Archive.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <fstream>

// The file: the mark, the number of assets, a Place and a name for each, then all bytes.
static constexpr std::string_view mark = "ASSETS01";

namespace {

struct Place {
    std::uint64_t start, size, nameLength;
};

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
    if (start == MAP_FAILED) throw ContentError(file.string() + ": is empty");
    return {static_cast<const std::byte*>(start), size};
}

// Takes parts off the front of the file's list of assets.
class Reader {
public:
    Reader(ByteView bytes, const std::filesystem::path& file) : rest(bytes), file(file) {}

    std::string_view Text(std::uint64_t length) {
        if (length > rest.size()) throw ContentError(file.string() + ": ends within its list");
        std::string_view text(reinterpret_cast<const char*>(rest.data()), length);
        rest = rest.subspan(length);
        return text;
    }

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
    if (mapped.size() < mark.size() || reader.Text(mark.size()) != mark)
        throw ContentError(file.string() + ": is no archive of this version");
    std::vector<Archive::Entry> entries;
    for (auto left = reader.Take<std::uint64_t>(); left > 0; --left) {
        auto place = reader.Take<Place>();
        std::string_view name = reader.Text(place.nameLength);
        if (place.start > mapped.size() || place.size > mapped.size() - place.start)
            throw ContentError(file.string() + ": ends before " + std::string(name));
        entries.push_back({name, mapped.subspan(place.start, place.size)});
    }
    return entries;
}

}  // namespace

Archive::Archive(const std::filesystem::path& file) : mapped(Map(file)) {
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
    return found->bytes;
}

void WriteArchive(const std::filesystem::path& archive, const std::vector<PackedFile>& files) {
    std::uint64_t start = mark.size() + sizeof(std::uint64_t);
    for (const PackedFile& packed : files) start += sizeof(Place) + packed.asset.size();

    std::filesystem::path aside = archive.string() + ".new";
    std::ofstream out(aside, std::ios::binary);
    auto put = [&](const auto& value) {
        out.write(reinterpret_cast<const char*>(&value), sizeof value);
    };
    out << mark;
    put(std::uint64_t{files.size()});
    for (const PackedFile& packed : files) {
        std::uint64_t size = std::filesystem::file_size(packed.file);
        put(Place{start, size, packed.asset.size()});
        out << packed.asset;
        start += size;
    }
    for (const PackedFile& packed : files)
        if (std::filesystem::file_size(packed.file) > 0)
            out << std::ifstream(packed.file, std::ios::binary).rdbuf();
    out.close();
    if (!out) throw ContentError(archive.string() + ": cannot be written");
    std::filesystem::rename(aside, archive);
}
