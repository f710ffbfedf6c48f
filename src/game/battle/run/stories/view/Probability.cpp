#include "game/battle/run/stories/view/Probability.h"

#include <cmath>

#include "engine/core/Easing.h"
#include "engine/sound/Audio.h"
#include "game/battle/run/stories/Story1.h"

static constexpr double readSeconds = 1, countSeconds = 0.5, holdSeconds = 1.5, fadeSeconds = 1;
static_assert(readSeconds + countSeconds + holdSeconds + fadeSeconds == Story1::probabilitySeconds);
static constexpr float startPercent = 92, endPercent = 89;
static constexpr auto battleSounds = AssetGroups::UIType::BATTLE;

Probability::Probability(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      holder(GetOrAddRect(object)),
      title(holder.AddChild("title").Add<Label>("文明归零概率",
                                                ui.Font(24, UiKit::white, Align::Centre))),
      content(
          holder.AddChild("content").Add<Label>("92%", ui.Font(64, UiKit::white, Align::Centre))) {
    const float width = ui.screenWidth;
    holder.setTransform(width, width, 0, (ui.screenHeight - width) / 2);
    holder.acceptsTouches = false;
    title.rect.setTransform(width, ui.Dp(4), 0, ui.Dp(16));
    content.rect.setTransform(width, ui.Dp(10), 0, ui.Dp(21));
    holder.alpha = 0;
}

void Probability::Start() { app.loop.Run(*this, Show()); }

Task<> Probability::Show() {
    Fade(0, 1, 0.3);
    app.Get<Audio>().PlayShort("dark17", battleSounds);
    co_await Seconds(app.loop, readSeconds);
    app.Get<Audio>().PlayShort("sci5", battleSounds);
    AnimateValue<float>(
        app.loop, *this, startPercent, endPercent, countSeconds,
        [this](float percent) { content.text = std::to_string(int(std::floor(percent))) + "%"; },
        {}, EaseInOut);
    co_await Seconds(app.loop, countSeconds + holdSeconds);
    Fade(1, 0, fadeSeconds);
    co_await Seconds(app.loop, fadeSeconds);
    object.Destroy();
}

void Probability::Fade(float from, float to, double seconds) {
    AnimateValue<float>(app.loop, *this, from, to, seconds,
                        [this](float now) { holder.alpha = now; });
}
