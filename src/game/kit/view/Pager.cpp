#include "game/kit/view/Pager.h"

#include "engine/screen/canvas/TableView.h"
#include "game/kit/view/Loading.h"
#include "game/kit/view/OfferAgain.h"

Pager::Pager(Object& object, float ahead, Load load)
    : Component(object), scroll(*object.Find<ScrollView>()), ahead(ahead), load(std::move(load)) {
    scroll.changed.Listen(*this, [this](float) { Look(); });
}

void Pager::Restart() {
    Clear();
    ++round;
    page = 0;
    isLoading = hasEnded = false;
    notBefore = 0;
    Look();
}

void Pager::Look() {
    const bool isNear = scroll.Range() - scroll.Offset() < ahead;
    if (!isNear || isLoading || hasEnded || app.loop.clock.real < notBefore) return;
    isLoading = true;
    if (IsBlank() && !notice) notice = ShowTrying(scroll.rect);
    app.loop.Run(*this, Fetch());
}

// Rows may have come from elsewhere.
bool Pager::IsBlank() const { return page == 0 && object.Find<TableViewBase>()->cells.empty(); }

void Pager::Clear() {
    if (notice) notice->object.Destroy();
    notice = {};
}

Task<> Pager::Fetch() {
    constexpr double pause = 1;  // after a failure, however fast the list moves
    const int asked = round;
    const Page loaded = co_await load(page);
    if (asked != round) co_return;
    isLoading = false;
    hasEnded = loaded == Page::Last;
    Clear();
    if (loaded == Page::Failed) {
        notBefore = app.loop.clock.real + pause;
        if (IsBlank()) notice = OfferAgain(scroll.rect, [this] { Restart(); });
        co_return;
    }
    ++page;
    co_await NextFrame(app.loop);  // by then its rows are there, and may not fill the screen
    if (asked == round) Look();
}
