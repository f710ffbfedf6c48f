#pragma once
#include <algorithm>
#include <span>
#include <vector>

// The items in groups of `size`, such as the rows of a grid; the last may be shorter.
template <class T>
std::vector<std::vector<T>> Chunk(std::span<const T> items, std::size_t size) {
    std::vector<std::vector<T>> chunks;
    for (; !items.empty(); items = items.subspan(std::min(size, items.size()))) {
        const auto next = items.first(std::min(size, items.size()));
        chunks.emplace_back(next.begin(), next.end());
    }
    return chunks;
}
