#include "game/home/view/HomeButton.h"

#include "engine/core/Easing.h"

struct HomeButton::Style {
    float width, left, barWidth, titleWidth;  // layout units
    const char* textWhenClaimable;
    ButtonType buttonTypeWhenClaimable;
    float iconLeftWhenClaimable;
};
const HomeButton::Style HomeButton::styles[] = {
    {11, 2, 8, 5, "升级！", ButtonType::Blue, 1.25f},
    {15, 14, 12, 9, "领取奖励！", ButtonType::Yellow, 2},
    {15, 30, 12, 9, "领取奖励！", ButtonType::Green, 2},
};

HomeButton::HomeButton(Object& object, TypeHomeButton type, const char* icon)
    : Component(object),
      holder(GetOrAddRect(object)),
      image(holder.AddChild("image")),
      ui(app.Get<UiKit>()),
      style(styles[int(type)]),
      background(ui.Card(holder)),
      button(holder.Add<UiButton>(ButtonType::White)),
      titleRect(holder.AddChild("title")),
      progressHolder(holder.AddChild("progressHolder")),
      progress(progressHolder.AddChild("progress")),
      title(titleRect.Add<Label>("", ui.Font(13, UiKit::black, Align::Left, true))),
      counterLabel(
          holder.AddChild("count").Add<Label>("", ui.Font(13, UiKit::black, Align::Right, true))) {
    holder.setTransform(ui.Dp(style.width), ui.Dp(8), ui.Dp(style.left) + ui.xPad(), ui.Dp(1));
    image.Add<Image>(icon);
    progressHolder.Place(style.barWidth, 2, 1.5f, 4.75f);
    progressHolder.Add<Image>("", UiKit::gray).cornerRadius = ui.Dp(1);
    progress.Add<Image>("", type == TypeHomeButton::TASK ? UiKit::yellowDeep : UiKit::blue)
        .cornerRadius = ui.Dp(1);
    counterLabel.rect.Place(5, 4, style.width - 6.5f, 0.5f);
}

void HomeButton::SetFull() {
    background.picture = "btnSmall";
    background.ninePatchCornerSize = ui.Dp(1.5f);
    button.SetTypeButton(style.buttonTypeWhenClaimable);
    title.text = style.textWhenClaimable;
    title.style.color = UiKit::white;
    title.outlineWidth = ui.Dp(UiButton::outlineWidth);
    title.outlineColor = UiButton::OutlineColor(style.buttonTypeWhenClaimable);
    titleRect.Place(style.titleWidth + 1, 4, style.iconLeftWhenClaimable + 3.25f, 1.8f);
    image.Place(2.5f, 2.5f, style.iconLeftWhenClaimable, 2.55f);
    progressHolder.SetVisible(false);
    counterLabel.text.clear();
}

void HomeButton::SetNotFull(const std::string& contentTitle, float percent,
                            const std::string& count) {
    background.picture = "corner";
    background.ninePatchCornerSize.reset();
    button.SetTypeButton(ButtonType::White);
    title.text = contentTitle;
    title.style.color = UiKit::black;
    title.outlineWidth = 0;
    titleRect.Place(style.titleWidth, 4, 4.5f, 0.5f);
    image.Place(2.5f, 2.5f, 1.5f, 1.25f);
    progressHolder.SetVisible(true);
    counterLabel.text = count;
    SetButtonProgress(percent);
}

void HomeButton::SetButtonProgress(float percent) {
    shownProgress = std::clamp(percent, 0.0f, 1.0f);
    // also the minimum width, because a shorter bar would have no round ends
    const float height = ui.Dp(2);
    const float width =
        shownProgress > 0 ? std::max(shownProgress * ui.Dp(style.barWidth), height) : 0;
    progress.setTransform(width, height, 0, 0);
}

void HomeButton::AddAnim(float percent, std::function<void()> callback) {
    const auto scale = [this](float from, float to, double seconds, std::function<void()> then) {
        AnimateValue<float>(
            app.loop, *this, from, to, seconds,
            [this](float now) { progressHolder.scale = glm::vec2(now); }, std::move(then));
    };
    scale(1, 1.2f, 0.1, [scale] { scale(1.2f, 1, 0.3, {}); });
    AnimateValue<float>(
        app.loop, *this, shownProgress, percent, 0.3, [this](float now) { SetButtonProgress(now); },
        std::move(callback));
}
