#pragma once
#include <atomic>
#include <string>
#include <thread>
#include <vector>

#include "engine/records/Record.h"

// What balance is told by: many battles, and how their figures spread.

// On all cores, one battle on each, by its seed.
template <class Play>
auto PlayAll(int count, Play play) {
    std::vector<decltype(play(1u))> runs(static_cast<std::size_t>(count));
    std::atomic<std::size_t> next = 0;
    const auto work = [&] {
        for (std::size_t i; (i = next++) < runs.size();)
            runs[i] = play(static_cast<std::uint32_t>(i + 1));
    };
    std::vector<std::jthread> workers;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i)
        workers.emplace_back(work);
    workers.clear();
    return runs;
}

struct Percentiles {
    double median = 0, least = 0, most = 0;  // of eight in ten
    RECORD(Percentiles, median, least, most)
};

Percentiles ComputePercentiles(std::vector<double> values);
std::string Text(const Percentiles& spread);

int ToNumber(const std::string& text);  // above 0; throws ContentError
