#include "engine/screen/canvas/Touch.h"

#include "engine/core/App.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/TouchLayer.h"

Touch::Touch(App& app) : app(app) {
    auto& window = app.Get<Window>();
    window.fingerTouched.Listen(*this, [this](const FingerEvent& finger) { HandleFinger(finger); });
    window.keyPressed.Listen(*this, [this](const KeyEvent& press) {
        if (press.key == KeyEvent::Back && press.isDown) HandleBackKey();
    });
}

int Touch::GetCurrIndex() const { return touchLayers.empty() ? 0 : touchLayers.back()->zIndex; }

void Touch::SetIndex0() {
    for (TouchLayer* layer : touchLayers) layer->zIndex = 0;
    touchLayers.clear();
}

void Touch::Add(Gesture& recognizer) {
    Remove(recognizer);
    activeGestures.push_back(recognizer);
}

void Touch::Remove(Gesture& recognizer) {
    std::erase_if(activeGestures,
                  [&](const WeakRef<Gesture>& r) { return !r || r.Get() == &recognizer; });
}

void Touch::ReleaseButtonsWithoutClick() { app.Get<Canvas>().touchDispatcher.CancelAllTouches(); }

void Touch::SetGesturesBlocked(bool isBlocked) {
    globalBlocked = isBlocked;
    touchesByFinger = {};
    for (const WeakRef<Gesture>& recognizer : activeGestures)
        if (recognizer) recognizer->Cancel();
}

void Touch::HandleFinger(const FingerEvent& finger) {
    if (globalBlocked) return;
    std::optional<TouchState>& touch = touchesByFinger[finger.id];
    if (finger.phase == FingerEvent::Down) touch = {finger.position, finger.position, {}};
    if (!touch) return;
    for (std::optional<TouchState>& touchState : touchesByFinger)
        if (touchState) touchState->movement = {};
    if (finger.phase == FingerEvent::Move) {
        touch->movement = finger.position - touch->position;
        touch->position = finger.position;
    }
    if (finger.phase == FingerEvent::Up || finger.phase == FingerEvent::Cancelled) touch.reset();

    // A copy, because a gesture may add or remove other gestures.
    const std::vector<WeakRef<Gesture>> currentRecognizers = activeGestures;
    for (const WeakRef<Gesture>& recognizer : currentRecognizers)
        if (recognizer)
            recognizer->HandleTouches(touchesByFinger, finger.phase, app.loop.clock.realTime);
}

// First selects the layers that get the back key, then calls them. Otherwise one press could close
// two screens: when the topmost layer closes, the next one becomes the topmost layer.
void Touch::HandleBackKey() {
    if (globalBlocked) return;
    std::vector<WeakRef<TouchLayer>> layersToNotify;
    for (TouchLayer* layer : touchLayers)
        if (layer->handlesBackWhenCovered || layer == touchLayers.back())
            layersToNotify.push_back(layer);
    for (const WeakRef<TouchLayer>& layer : layersToNotify)
        if (layer && layer->onBack) std::function(layer->onBack)();
}
