#include "game/battle/run/stories/view/Probability.h"

#include <cmath>

#include "engine/core/Easing.h"
#include "engine/sound/Audio.h"
#include "game/battle/run/stories/Story1.h"

static constexpr double reads = 1, counts = 0.5, stays = 1.5, fades = 1;  // seconds
static_assert(reads + counts + stays + fades == Story1::probabilitySeconds);
static constexpr float before = 92, after = 89;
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
    holder.takesTouch = false;
    title.rect.setTransform(width, ui.Dp(4), 0, ui.Dp(16));
    content.rect.setTransform(width, ui.Dp(10), 0, ui.Dp(21));
    holder.alpha = 0;
}

void Probability::Start() { app.loop.Run(*this, Show()); }

Task<> Probability::Show() {
    Fade(0, 1, 0.3);
    app.Get<Audio>().PlayShort("dark17", battleSounds);
    co_await Seconds(app.loop, reads);
    app.Get<Audio>().PlayShort("sci5", battleSounds);
    Change<float>(
        app.loop, *this, before, after, counts,
        [this](float now) { content.text = std::to_string(int(std::floor(now))) + "%"; }, {},
        EaseInOut);
    co_await Seconds(app.loop, counts + stays);
    Fade(1, 0, fades);
    co_await Seconds(app.loop, fades);
    object.Destroy();
}

void Probability::Fade(float from, float to, double seconds) {
    Change<float>(app.loop, *this, from, to, seconds, [this](float now) { holder.alpha = now; });
}
