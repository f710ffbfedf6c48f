#include "game/ui/view/LoadingPlaceholder.h"

#include "game/ui/view/Loading.h"
#include "game/ui/view/RetryButton.h"

LoadingPlaceholder::LoadingPlaceholder(Object& object)
    : Component(object), rect(GetOrAddRect(object)) {
    ShowSpinner();
}

void LoadingPlaceholder::ShowSpinner() {
    constexpr double timeout = 10;
    Rect& spinner = AddSpinner(rect);
    app.loop.Delay(*this, timeout, [this, &spinner] {
        spinner.object.Destroy();
        AddRetryButton(rect, [this] { ShowSpinner(); });
    });
}
