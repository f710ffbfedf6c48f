#include "game/ui/view/LoadingPlaceholder.h"

#include "game/ui/view/Loading.h"
#include "game/ui/view/RetryButton.h"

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
