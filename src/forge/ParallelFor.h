#pragma once
#include <atomic>
#include <exception>
#include <filesystem>
#include <functional>
#include <mutex>
#include <set>
#include <thread>
#include <vector>

// Calls `body` for all numbers from 0 to count - 1, distributed over all processor cores. If a call
// throws, no further ones are started and the first exception is rethrown.
inline void ParallelFor(std::size_t count, const std::function<void(std::size_t)>& body) {
    std::atomic<std::size_t> next = 0;
    std::exception_ptr failure;
    std::mutex failureMutex;
    const auto runWorker = [&] {
        for (std::size_t i; (i = next++) < count;) try {
                body(i);
            } catch (...) {
                std::lock_guard lock(failureMutex);
                if (!failure) failure = std::current_exception();
                next = count;
            }
    };
    {
        std::vector<std::jthread> workers;
        for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i)
            workers.emplace_back(runWorker);
    }
    if (failure) std::rethrow_exception(failure);
}

// Deletes all files below `folder` except `outputFiles`.
inline void RemoveStaleFiles(const std::set<std::filesystem::path>& outputFiles,
                             const std::filesystem::path& folder) {
    std::vector<std::filesystem::path> staleFiles;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder))
        if (file.is_regular_file() && !outputFiles.contains(file.path()))
            staleFiles.push_back(file.path());
    for (const auto& file : staleFiles) std::filesystem::remove(file);
}
