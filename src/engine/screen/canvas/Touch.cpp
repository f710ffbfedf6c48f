#include "engine/screen/canvas/Touch.h"

#include "engine/core/App.h"
#include "engine/screen/canvas/Canvas.h"

Touch::Touch(App& app) : app(app) {
    auto& window = app.Get<Window>();
    window.touched.Listen(*this, [this](const FingerEvent& finger) { HandleFinger(finger); });
    window.keyPressed.Listen(*this, [this](const KeyEvent& press) {
        if (press.key == KeyEvent::Back && press.isDown) HandleBack();
    });
}

int Touch::GetCurrIndex() const { return layers.empty() ? 0 : layers.back()->zIndex; }

void Touch::SetIndex0() {
    for (TouchLayer* layer : layers) layer->zIndex = 0;
    layers.clear();
}

void Touch::Add(Gesture& recognizer) {
    Remove(recognizer);
    recognizers.push_back(recognizer);
}

void Touch::Remove(Gesture& recognizer) {
    std::erase_if(recognizers,
                  [&](const WeakRef<Gesture>& r) { return !r || r.Get() == &recognizer; });
}

void Touch::CancelPresses() { app.Get<Canvas>().touchDispatcher.CancelAll(); }

void Touch::SetBlocked(bool isBlocked) {
    globalBlocked = isBlocked;
    fingers = {};
    for (const WeakRef<Gesture>& recognizer : recognizers)
        if (recognizer) recognizer->Cancel();
}

void Touch::HandleFinger(const FingerEvent& finger) {
    if (globalBlocked) return;
    std::optional<TouchState>& touch = fingers[finger.id];
    if (finger.phase == FingerEvent::Down) touch = {finger.position, finger.position, {}};
    if (!touch) return;
    for (std::optional<TouchState>& touchState : fingers)
        if (touchState) touchState->movement = {};
    if (finger.phase == FingerEvent::Move) {
        touch->movement = finger.position - touch->position;
        touch->position = finger.position;
    }
    if (finger.phase == FingerEvent::Up || finger.phase == FingerEvent::Cancelled) touch.reset();

    // A copy, because a gesture may add or remove other gestures.
    const std::vector<WeakRef<Gesture>> currentRecognizers = recognizers;
    for (const WeakRef<Gesture>& recognizer : currentRecognizers)
        if (recognizer) recognizer->HandleTouches(fingers, finger.phase, app.loop.clock.realTime);
}

// Selects all layers that get the back key before it calls any of them: one press must close only
// one screen.
void Touch::HandleBack() {
    if (globalBlocked) return;
    std::vector<WeakRef<TouchLayer>> layersToNotify;
    for (TouchLayer* layer : layers)
        if (layer->handlesBackWhenCovered || layer == layers.back())
            layersToNotify.push_back(layer);
    for (const WeakRef<TouchLayer>& layer : layersToNotify)
        if (layer && layer->onBack) std::function(layer->onBack)();
}

void TouchLayer::Open(std::function<void()> newOnBack, bool whenCovered) {
    Close();
    auto& touch = app.Get<Touch>();
    zIndex = touch.GetCurrIndex() + 100;
    onBack = std::move(newOnBack);
    handlesBackWhenCovered = whenCovered;
    touch.layers.push_back(this);
}

void TouchLayer::Close() {
    if (std::exchange(zIndex, 0) != 0) std::erase(app.Get<Touch>().layers, this);
}

bool TouchLayer::IsTopmost() const {
    return zIndex != 0 && app.Get<Touch>().GetCurrIndex() == zIndex;
}
