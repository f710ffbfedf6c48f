#include "engine/screen/canvas/Touch.h"

#include "engine/core/App.h"
#include "engine/screen/canvas/Canvas.h"

Touch::Touch(App& app) : app(app) {
    auto& window = app.Get<Window>();
    window.touched.Listen(*this, [this](const Finger& finger) { Hear(finger); });
    window.pressed.Listen(*this, [this](const KeyPress& press) {
        if (press.key == KeyPress::Back && press.down) HearBack();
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
    std::erase_if(recognizers, [&](const Ref<Gesture>& r) { return !r || r.Get() == &recognizer; });
}

void Touch::Claim() { app.Get<Canvas>().fingers.LoseAll(); }

void Touch::Block(bool on) {
    globalBlocked = on;
    fingers = {};
    for (const Ref<Gesture>& recognizer : recognizers)
        if (recognizer) recognizer->Forget();
}

void Touch::Hear(const Finger& finger) {
    if (globalBlocked) return;
    std::optional<Resting>& resting = fingers[finger.id];
    if (finger.phase == Finger::Down) resting = {finger.at, finger.at, {}};
    if (!resting) return;
    for (std::optional<Resting>& other : fingers)
        if (other) other->moved = {};
    if (finger.phase == Finger::Move) {
        resting->moved = finger.at - resting->at;
        resting->at = finger.at;
    }
    if (finger.phase == Finger::Up || finger.phase == Finger::Lost) resting.reset();

    const std::vector<Ref<Gesture>> now = recognizers;  // one may add or remove others
    for (const Ref<Gesture>& recognizer : now)
        if (recognizer) recognizer->Hear(fingers, finger.phase, app.loop.clock.real);
}

// Who is asked is settled before anyone answers: one press closes one screen.
void Touch::HearBack() {
    if (globalBlocked) return;
    std::vector<Ref<TouchLayer>> asked;
    for (TouchLayer* layer : layers)
        if (layer->answersAlways || layer == layers.back()) asked.push_back(layer);
    for (const Ref<TouchLayer>& layer : asked)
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
