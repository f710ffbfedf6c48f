#include "engine/screen/canvas/TouchLayer.h"

#include "engine/core/App.h"
#include "engine/screen/canvas/Touch.h"

void TouchLayer::Open(std::function<void()> newOnBack, bool whenCovered) {
    Close();
    auto& touch = app.Get<Touch>();
    zIndex = touch.GetCurrIndex() + 100;
    onBack = std::move(newOnBack);
    handlesBackWhenCovered = whenCovered;
    touch.touchLayers.push_back(this);
}

void TouchLayer::Close() {
    if (std::exchange(zIndex, 0) != 0) std::erase(app.Get<Touch>().touchLayers, this);
}

bool TouchLayer::IsTopmost() const {
    return zIndex != 0 && app.Get<Touch>().GetCurrIndex() == zIndex;
}
