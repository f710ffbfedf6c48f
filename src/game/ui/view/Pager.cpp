#include "game/ui/view/Pager.h"

#include "engine/screen/canvas/TableView.h"
#include "game/ui/view/Loading.h"
#include "game/ui/view/RetryButton.h"

Pager::Pager(Object& object, float preloadDistance, Load load)
    : Component(object),
      scroll(*object.Find<ScrollView>()),
      ahead(preloadDistance),
      load(std::move(load)) {
    scroll.changed.Listen(*this, [this](float) { LoadIfNearEnd(); });
}

void Pager::Restart() {
    Clear();
    ++generation;
    page = 0;
    isLoading = hasEnded = false;
    notBefore = 0;
    LoadIfNearEnd();
}

void Pager::LoadIfNearEnd() {
    const bool isNear = scroll.Range() - scroll.Offset() < ahead;
    if (!isNear || isLoading || hasEnded || app.loop.clock.realTime < notBefore) return;
    isLoading = true;
    if (IsEmpty() && !placeholder) placeholder = AddSpinner(scroll.rect);
    app.loop.Run(*this, Fetch());
}

// Also checks the list, because it can contain rows that the pager has not loaded.
bool Pager::IsEmpty() const { return page == 0 && object.Find<TableViewBase>()->cells.empty(); }

void Pager::Clear() {
    if (placeholder) placeholder->object.Destroy();
    placeholder = {};
}

Task<> Pager::Fetch() {
    // Seconds before the next attempt after a failure, however fast the player scrolls.
    constexpr double pause = 1;
    const int asked = generation;
    const PageResult loaded = co_await load(page);
    if (asked != generation) co_return;
    isLoading = false;
    hasEnded = loaded == PageResult::Last;
    Clear();
    if (loaded == PageResult::Failed) {
        notBefore = app.loop.clock.realTime + pause;
        if (IsEmpty()) placeholder = AddRetry(scroll.rect, [this] { Restart(); });
        co_return;
    }
    ++page;
    // In the next frame the new rows exist. If they do not fill the screen, another page is needed.
    co_await NextFrame(app.loop);
    if (asked == generation) LoadIfNearEnd();
}
