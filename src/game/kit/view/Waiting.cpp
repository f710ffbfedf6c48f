#include "game/kit/view/Waiting.h"

#include "game/kit/view/Loading.h"
#include "game/kit/view/OfferAgain.h"

Waiting::Waiting(Object& object) : Component(object), place(RectOf(object)) { Begin(); }

void Waiting::Begin() {
    constexpr double patience = 10;
    Rect& trying = ShowTrying(place);
    app.loop.Delay(*this, patience, [this, &trying] {
        trying.object.Destroy();
        OfferAgain(place, [this] { Begin(); });
    });
}
