#include "game/kit/view/WaitingSign.h"

#include "game/kit/view/Loading.h"
#include "game/kit/view/OfferAgain.h"

WaitingSign::WaitingSign(Object& object) : Component(object), place(RectOf(object)) { Begin(); }

void WaitingSign::Begin() {
    constexpr double patience = 10;
    Rect& trying = ShowTrying(place);
    app.loop.Delay(*this, patience, [this, &trying] {
        trying.object.Destroy();
        OfferAgain(place, [this] { Begin(); });
    });
}
