#include "server/Ranking.h"

#include <algorithm>
#include <limits>
#include <map>

#include "server/RandomSource.h"

static constexpr std::size_t maxBlockSize = 1'000;

static bool IsBefore(const Ranking::Entry& a, const Ranking::Entry& b) {
    return a.score > b.score || (a.score == b.score && a.id < b.id);
}

Ranking::Ranking(std::vector<Entry> entries) {
    std::ranges::sort(entries, IsBefore);
    for (std::span rest(entries); !rest.empty();) {
        const auto part = rest.first(std::min(rest.size(), maxBlockSize / 2));
        rest = rest.subspan(part.size());
        blocks.push_back({std::make_shared<std::vector<Entry>>(part.begin(), part.end()),
                          static_cast<int>(entries.size() - rest.size())});
    }
}

const Ranking::Entry& Ranking::operator[](int index) const {
    const auto block = std::ranges::upper_bound(blocks, index, {}, &Block::end);
    return (*block->entries)[index - block->Begin()];
}

std::vector<Ranking::Entry> Ranking::GetEntries(std::int64_t firstIndex, int count) const {
    const std::int64_t begin = std::clamp<std::int64_t>(firstIndex, 0, Size()),
                       end = std::min<std::int64_t>(begin + count, Size());
    std::vector<Entry> entries;
    for (std::int64_t index = begin; index < end; ++index)
        entries.push_back((*this)[static_cast<int>(index)]);
    return entries;
}

int Ranking::CountBefore(const Entry& entry) const {
    const std::size_t index = FindBlock(entry);
    if (index == blocks.size()) return Size();
    const std::vector<Entry>& entries = *blocks[index].entries;
    const auto position = std::ranges::lower_bound(entries, entry, IsBefore);
    return blocks[index].Begin() + static_cast<int>(position - entries.begin());
}

int Ranking::CountAbove(std::int32_t score) const {
    return CountBefore({score, std::numeric_limits<std::int32_t>::min()});
}

void Ranking::Add(const Entry& entry) {
    if (blocks.empty()) {
        blocks.push_back({std::make_shared<std::vector<Entry>>(1, entry), 1});
        return;
    }
    const std::size_t index = std::min(FindBlock(entry), blocks.size() - 1);
    std::vector<Entry>& entries = GetEntriesForUpdate(index);
    entries.insert(std::ranges::lower_bound(entries, entry, IsBefore), entry);
    for (Block& block : std::span(blocks).subspan(index)) ++block.end;
    if (entries.size() > maxBlockSize) SplitBlock(index);
}

void Ranking::Remove(const Entry& entry) {
    const std::size_t index = FindBlock(entry);
    if (index == blocks.size()) return;
    std::vector<Entry>& entries = GetEntriesForUpdate(index);
    const auto position = std::ranges::lower_bound(entries, entry, IsBefore);
    if (*position != entry) return;
    entries.erase(position);
    for (Block& block : std::span(blocks).subspan(index)) --block.end;
    if (entries.empty()) {
        blocks.erase(blocks.begin() + static_cast<std::ptrdiff_t>(index));
        return;
    }
    MergeWithNextIfSmall(index);
    if (index > 0) MergeWithNextIfSmall(index - 1);
}

std::size_t Ranking::FindBlock(const Entry& entry) const {
    const auto getLast = [](const Block& block) { return block.entries->back(); };
    return std::ranges::lower_bound(blocks, entry, IsBefore, getLast) - blocks.begin();
}

std::vector<Ranking::Entry>& Ranking::GetEntriesForUpdate(std::size_t block) {
    auto& entries = blocks[block].entries;
    if (entries.use_count() > 1) entries = std::make_shared<std::vector<Entry>>(*entries);
    return *entries;
}

void Ranking::SplitBlock(std::size_t index) {
    Block& block = blocks[index];
    const auto middle = block.entries->begin() + maxBlockSize / 2;
    const Block secondHalf{std::make_shared<std::vector<Entry>>(middle, block.entries->end()),
                           block.end};
    block.entries->erase(middle, block.entries->end());
    block.end = secondHalf.Begin();
    blocks.insert(blocks.begin() + static_cast<std::ptrdiff_t>(index) + 1, secondHalf);
}

void Ranking::MergeWithNextIfSmall(std::size_t index) {
    if (index + 1 == blocks.size()) return;
    const Block next = blocks[index + 1];
    if (blocks[index].entries->size() + next.entries->size() > maxBlockSize / 2) return;
    std::vector<Entry>& entries = GetEntriesForUpdate(index);
    entries.insert(entries.end(), next.entries->begin(), next.entries->end());
    blocks[index].end = next.end;
    blocks.erase(blocks.begin() + static_cast<std::ptrdiff_t>(index) + 1);
}

std::vector<std::int32_t> PickRandomIds(const Ranking& ranking, int begin, int end, int count,
                                        std::span<const std::int32_t> excludedIds,
                                        RandomSource& random) {
    // Shuffles the indices, but only as far as needed: `moved` contains those that are no longer in
    // their initial place.
    std::map<int, int> moved;
    const auto getIndexAt = [&](int place) {
        const auto found = moved.find(place);
        return found == moved.end() ? place : found->second;
    };
    std::vector<std::int32_t> ids;
    for (int place = begin; place < end && std::ssize(ids) < count; ++place) {
        const int randomPlace = place + RandomBelow(end - place, random);
        const std::int32_t id = ranking[getIndexAt(randomPlace)].id;
        moved[randomPlace] = getIndexAt(place);
        if (std::ranges::count(excludedIds, id) == 0) ids.push_back(id);
    }
    return ids;
}
