#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class RandomSource;

// Orders players or guilds by a score. The highest score comes first; of equal scores, the lowest
// ID. Finds ranks, and the entry at a rank, without going through all entries. A copy is cheap: it
// shares memory with the original until one of them changes.
//
//     Ranking ranking({{.score = 1200, .id = 7}, {.score = 900, .id = 3}});
//     ranking.Add({1000, 5});
//     ranking.CountBefore({1000, 5});  // 1: this entry has the second rank
//     ranking[1].id;                   // 5
class Ranking {
public:
    struct Entry {
        std::int32_t score, id;
        bool operator==(const Entry&) const = default;
    };

    explicit Ranking(std::vector<Entry> entries = {});  // accepts entries in any order

    int Size() const { return blocks.empty() ? 0 : blocks.back().end; }
    const Entry& operator[](int index) const;  // 0 is the best entry
    // Returns up to `count` entries, starting with the one at this index.
    std::vector<Entry> GetEntries(std::int64_t firstIndex, int count) const;
    // Returns how many entries are better than this one, which need not be in the ranking.
    int CountBefore(const Entry& entry) const;
    int CountAbove(std::int32_t score) const;  // returns how many entries have a higher score

    void Add(const Entry& entry);
    void Remove(const Entry& entry);  // does nothing if the ranking does not contain it

private:
    // A part of the sorted list. It is so small that inserting an entry in its middle is fast.
    struct Block {
        std::shared_ptr<std::vector<Entry>> entries;  // may be shared with copies of the ranking
        int end;  // number of entries in this block and all blocks before it
        int Begin() const { return end - static_cast<int>(entries->size()); }
    };

    // Returns the index of the first block that ends with this entry or a worse one.
    std::size_t FindBlock(const Entry& entry) const;
    std::vector<Entry>& GetEntriesForUpdate(std::size_t block);
    void SplitBlock(std::size_t index);
    void MergeWithNextIfSmall(std::size_t index);

    std::vector<Block> blocks;
};

// Returns the IDs of up to `count` entries with an index from `begin` to `end` - 1, without the
// excluded ones. They are chosen at random, with equal chances, and are in random order.
std::vector<std::int32_t> PickRandomIds(const Ranking& ranking, int begin, int end, int count,
                                        std::span<const std::int32_t> excludedIds,
                                        RandomSource& random);
