#include "game/kit/view/Pager.h"

#include "engine/screen/canvas/TableView.h"
#include "game/kit/view/OfferAgain.h"

Pager::Pager(Object& object, float ahead, Load load)
    : Component(object), scroll(*object.Find<ScrollView>()), ahead(ahead), load(std::move(load)) {
    scroll.changed.Listen(*this, [this](float) { Look(); });
}

void Pager::Restart() {
    if (offer) offer->object.Destroy();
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
    app.loop.Run(*this, Fetch());
}

Task<> Pager::Fetch() {
    constexpr double pause = 1;  // after a failure, however fast the list moves
    const int asked = round;
    Task<Page> loading = load(page);
    const Page loaded = co_await loading;
    if (asked != round) co_return;
    isLoading = false;
    hasEnded = loaded == Page::Last;
    if (loaded == Page::Failed) {
        notBefore = app.loop.clock.real + pause;
        const bool hasRows = !object.Find<TableViewBase>()->cells.empty();  // from elsewhere
        if (page == 0 && !hasRows && !offer) offer = OfferAgain(scroll.rect, [this] { Restart(); });
        co_return;
    }
    if (offer) offer->object.Destroy();
    ++page;
    co_await NextFrame(app.loop);  // by then its rows are there, and may not fill the screen
    if (asked == round) Look();
}
