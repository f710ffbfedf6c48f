#pragma once
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// Runs work in a background thread. Each piece of work returns a continuation, which runs in the
// thread that calls RunContinuations. Neither may throw an exception.
class WorkerThread {
public:
    using Continuation = std::function<void()>;

    WorkerThread();
    ~WorkerThread();

    void QueueWork(std::function<Continuation()> work);
    void RunContinuations();

    const int workFinishedEventFd;  // an eventfd, which becomes readable when work has finished

private:
    void RunLoop(const std::stop_token& stop);

    std::mutex mutex;  // protects `queuedWork` and `continuations`
    std::condition_variable_any workAdded;
    std::deque<std::function<Continuation()>> queuedWork;
    std::vector<Continuation> continuations;
    std::jthread thread;
};
