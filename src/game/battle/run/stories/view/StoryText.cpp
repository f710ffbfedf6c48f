#include "game/battle/run/stories/view/StoryText.h"

#include "engine/core/Easing.h"
#include "game/kit/view/DarkRim.h"

static constexpr float aboveStick = 30, height = 3;  // units

StoryText::StoryText(Object& object)
    : Component(object),
      rect(RectOf(object)),
      text(rect.Add<Label>("", app.Get<UiKit>().Font(18, UiKit::white, Align::Centre, true))) {
    const auto& ui = app.Get<UiKit>();
    rect.setTransform(ui.screenWidth, ui.Dp(height), 0,
                      ui.screenHeight - ui.getiPhoneXBottom() - ui.Dp(aboveStick));
    rect.takesTouch = false;
    rect.alpha = 0;
    AddDarkRim(text);
}

void StoryText::Show(std::string content) {
    text.text = std::move(content);
    Fade(1, 1);
}

void StoryText::Hide() { Fade(0, 0.5); }

void StoryText::Fade(float alpha, double seconds) {
    app.loop.Stop(fading);
    fading = Change<float>(app.loop, *this, rect.alpha, alpha, seconds,
                           [this](float now) { rect.alpha = now; });
}

std::string StoryText::Walking([[maybe_unused]] std::string onPhones,
                               [[maybe_unused]] std::string onDesks) {
#if defined(__ANDROID__) || defined(__IPHONEOS__)
    return onPhones;
#else
    return onDesks;
#endif
}
