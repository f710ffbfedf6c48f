#include "game/kit/view/WaitingSign.h"

#include "game/kit/view/Loading.h"
#include "game/kit/view/OfferAgain.h"

LoadingPlaceholder::LoadingPlaceholder(Object& object)
    : Component(object), place(GetOrAddRect(object)) {
    Begin();
}

void LoadingPlaceholder::Begin() {
    constexpr double timeout = 10;
    Rect& trying = AddSpinner(place);
    app.loop.Delay(*this, timeout, [this, &trying] {
        trying.object.Destroy();
        AddRetry(place, [this] { Begin(); });
    });
}
