#include "game/ui/view/Pager.h"

#include "engine/screen/canvas/TableView.h"
#include "game/ui/view/Loading.h"
#include "game/ui/view/RetryButton.h"

Pager::Pager(Object& object, float preloadDistance, Load load)
    : Component(object),
      scroll(*object.Find<ScrollView>()),
      preloadDistance(preloadDistance),
      load(std::move(load)) {
    scroll.scrollPositionChanged.Listen(*this, [this](float) { LoadNextPageIfNearEnd(); });
}

void Pager::Restart() {
    RemovePlaceholder();
    pageLoading.emplace();
    page = 0;
    isLoading = hasLoadedAll = false;
    retryAllowedAt = 0;
    LoadNextPageIfNearEnd();
}

void Pager::LoadNextPageIfNearEnd() {
    const bool isNear = scroll.GetMaxScrollOffset() - scroll.GetScrollOffset() < preloadDistance;
    if (!isNear || isLoading || hasLoadedAll || app.loop.clock.realTime < retryAllowedAt) return;
    isLoading = true;
    if (IsEmpty() && !placeholder) placeholder = AddSpinner(scroll.rect);
    app.loop.Run(*pageLoading, LoadNextPage());
}

// Also checks the list, because it can contain rows that the pager has not loaded.
bool Pager::IsEmpty() const { return page == 0 && object.Find<TableViewBase>()->cells.empty(); }

void Pager::RemovePlaceholder() {
    if (placeholder) placeholder->object.Destroy();
    placeholder = {};
}

Task<> Pager::LoadNextPage() {
    // After a failure, scrolling does not load the page again for this many seconds.
    constexpr double retryDelay = 1;
    const PageResult result = co_await load(page);
    isLoading = false;
    hasLoadedAll = result == PageResult::Last;
    RemovePlaceholder();
    if (result == PageResult::Failed) {
        retryAllowedAt = app.loop.clock.realTime + retryDelay;
        if (IsEmpty()) placeholder = AddRetryButton(scroll.rect, [this] { Restart(); });
        co_return;
    }
    ++page;
    // In the next frame the new rows exist. If they do not fill the screen, another page is needed.
    co_await NextFrame(app.loop);
    LoadNextPageIfNearEnd();
}
