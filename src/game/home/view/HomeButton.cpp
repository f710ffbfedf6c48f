#include "game/home/view/HomeButton.h"

#include "engine/core/Easing.h"

struct HomeButton::Kind {
    float width, left, barWidth, titleWidth;
    const char* full;
    ButtonType fullButton;
    float fullLeft;
};
const HomeButton::Kind HomeButton::kinds[] = {
    {11, 2, 8, 5, "升级！", ButtonType::Blue, 1.25f},
    {15, 14, 12, 9, "领取奖励！", ButtonType::Yellow, 2},
    {15, 30, 12, 9, "领取奖励！", ButtonType::Green, 2},
};

HomeButton::HomeButton(Object& object, TypeHomeButton type, const char* icon)
    : Component(object),
      holder(GetOrAddRect(object)),
      image(holder.AddChild("image")),
      ui(app.Get<UiKit>()),
      kind(kinds[int(type)]),
      background(ui.Card(holder)),
      button(holder.Add<UiButton>(ButtonType::White)),
      titleRect(holder.AddChild("title")),
      progressHolder(holder.AddChild("progressHolder")),
      progress(progressHolder.AddChild("progress")),
      title(titleRect.Add<Label>("", ui.Font(13, UiKit::black, Align::Left, true))),
      countText(
          holder.AddChild("count").Add<Label>("", ui.Font(13, UiKit::black, Align::Right, true))) {
    holder.setTransform(ui.Dp(kind.width), ui.Dp(8), ui.Dp(kind.left) + ui.xPad(), ui.Dp(1));
    image.Add<Image>(icon);
    progressHolder.Place(kind.barWidth, 2, 1.5f, 4.75f);
    progressHolder.Add<Image>("", UiKit::gray).radius = ui.Dp(1);
    progress.Add<Image>("", type == TypeHomeButton::TASK ? UiKit::yellowDeep : UiKit::blue).radius =
        ui.Dp(1);
    countText.rect.Place(5, 4, kind.width - 6.5f, 0.5f);
}

void HomeButton::SetFull() {
    background.picture = "btnSmall";
    background.corner = ui.Dp(1.5f);
    button.SetTypeButton(kind.fullButton);
    title.text = kind.full;
    title.style.color = UiKit::white;
    title.outline = ui.Dp(UiButton::outlineWidth);
    title.outlineColor = UiButton::OutlineColor(kind.fullButton);
    titleRect.Place(kind.titleWidth + 1, 4, kind.fullLeft + 3.25f, 1.8f);
    image.Place(2.5f, 2.5f, kind.fullLeft, 2.55f);
    progressHolder.Show(false);
    countText.text.clear();
}

void HomeButton::SetNotFull(const std::string& contentTitle, float percent,
                            const std::string& count) {
    background.picture = "corner";
    background.corner.reset();
    button.SetTypeButton(ButtonType::White);
    title.text = contentTitle;
    title.style.color = UiKit::black;
    title.outline = 0;
    titleRect.Place(kind.titleWidth, 4, 4.5f, 0.5f);
    image.Place(2.5f, 2.5f, 1.5f, 1.25f);
    progressHolder.Show(true);
    countText.text = count;
    Fill(percent);
}

void HomeButton::Fill(float percent) {
    filled = std::clamp(percent, 0.0f, 1.0f);
    // also the minimum width, because a shorter bar would have no round ends
    const float height = ui.Dp(2);
    const float width = filled > 0 ? std::max(filled * ui.Dp(kind.barWidth), height) : 0;
    progress.setTransform(width, height, 0, 0);
}

void HomeButton::AddAnim(float percent, std::function<void()> callback) {
    const auto scale = [this](float from, float to, double seconds, std::function<void()> then) {
        Change<float>(
            app.loop, *this, from, to, seconds,
            [this](float now) { progressHolder.scale = glm::vec2(now); }, std::move(then));
    };
    scale(1, 1.2f, 0.1, [scale] { scale(1.2f, 1, 0.3, {}); });
    Change<float>(
        app.loop, *this, filled, percent, 0.3, [this](float now) { Fill(now); },
        std::move(callback));
}
