#include "engine/screen/canvas/Touch.h"

#include "engine/core/App.h"
#include "engine/screen/canvas/Canvas.h"

Touch::Touch(App& app) : app(app) {
    auto& window = app.Get<Window>();
    window.touched.Listen(*this, [this](const FingerEvent& finger) { HandleFinger(finger); });
    window.keyPressed.Listen(*this, [this](const KeyPress& press) {
        if (press.key == KeyPress::Back && press.down) HandleBack();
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

void Touch::Block(bool on) {
    globalBlocked = on;
    fingers = {};
    for (const WeakRef<Gesture>& recognizer : recognizers)
        if (recognizer) recognizer->Cancel();
}

void Touch::HandleFinger(const FingerEvent& finger) {
    if (globalBlocked) return;
    std::optional<TouchState>& resting = fingers[finger.id];
    if (finger.phase == FingerEvent::Down) resting = {finger.at, finger.at, {}};
    if (!resting) return;
    for (std::optional<TouchState>& other : fingers)
        if (other) other->moved = {};
    if (finger.phase == FingerEvent::Move) {
        resting->moved = finger.at - resting->at;
        resting->at = finger.at;
    }
    if (finger.phase == FingerEvent::Up || finger.phase == FingerEvent::Cancelled) resting.reset();

    // A copy, because a gesture may add or remove others.
    const std::vector<WeakRef<Gesture>> now = recognizers;
    for (const WeakRef<Gesture>& recognizer : now)
        if (recognizer) recognizer->HandleTouches(fingers, finger.phase, app.loop.clock.realTime);
}

// Selects all layers that get the key before it calls any of them: one press must close only one
// screen.
void Touch::HandleBack() {
    if (globalBlocked) return;
    std::vector<WeakRef<TouchLayer>> asked;
    for (TouchLayer* layer : layers)
        if (layer->answersAlways || layer == layers.back()) asked.push_back(layer);
    for (const WeakRef<TouchLayer>& layer : asked)
        if (layer && layer->onBack) std::function(layer->onBack)();
}

void TouchLayer::Take(std::function<void()> back, bool always) {
    Release();
    auto& touch = app.Get<Touch>();
    zIndex = touch.GetCurrIndex() + 100;
    onBack = std::move(back);
    answersAlways = always;
    touch.layers.push_back(this);
}

void TouchLayer::Release() {
    if (std::exchange(zIndex, 0) != 0) std::erase(app.Get<Touch>().layers, this);
}

bool TouchLayer::IsTop() const { return zIndex != 0 && app.Get<Touch>().GetCurrIndex() == zIndex; }
