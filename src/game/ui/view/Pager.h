#pragma once
#include "engine/screen/canvas/ScrollView.h"

// Loads a long list page by page. The next page is requested when the player scrolls near the end
// of the list. After a failure, the page is requested again when the player scrolls. An empty list
// shows a spinner while it loads, and a retry button after a failure.
//
//     pager = &list.object.Add<Pager>(ui.Dp(20), [this](int page) { return Load(page); });
//     pager->Restart();
class Pager : public Component {
public:
    enum class PageResult { More, Last, Failed };
    using Load = std::function<Task<PageResult>(int page)>;  // the first page is 0

    // The object must have a TableView. The next page is loaded when the end of the list is closer
    // than `preloadDistance`, in pixels.
    Pager(Object& object, float preloadDistance, Load load);

    // Starts again with the first page. If the list still has rows, this page is also only loaded
    // when the player is near their end. If a page is still loading, this is cancelled.
    void Restart();

private:
    void LoadNextPageIfNearEnd();
    Task<> LoadNextPage();
    bool IsEmpty() const;
    void RemovePlaceholder();

    ScrollView& scroll;
    const float preloadDistance;
    const Load load;
    WeakRef<Rect> placeholder;  // spinner or retry button while the list is empty
    int page = 0;               // number of the next page to load
    // Owns the coroutine that loads a page. Restart replaces it, which cancels the coroutine.
    struct PageLoading : WeakRefTarget {};
    std::optional<PageLoading> pageLoading;
    bool isLoading = false, hasLoadedAll = true;
    double retryAllowedAt = 0;
};
