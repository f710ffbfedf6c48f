#include "game/store/view/GachaCard.h"

#include "engine/core/Easing.h"
#include "game/data/Data.h"
#include "game/data/GemSlots.h"
#include "game/data/Gems.h"
#include "game/data/Looks.h"
#include "game/data/MyAccount.h"
#include "game/data/Progress.h"
#include "game/data/StructMe.h"
#include "game/data/Tables.h"
#include "game/store/Prices.h"
#include "game/store/view/GachaChest.h"
#include "game/ui/view/TextOutline.h"

struct GachaCardContent {
    std::string title, picture;
    int quality = 0;
    AttrsWrapper::TextColumns attributes;
};

// Shown for an item that this version of the game does not know yet, although the game server does.
static const GachaCardContent unknownItem{"神秘装备", "empty", 1, {}};

static GachaCardContent GetItemInfo(const App& app, const LookItem& item) {
    const Tables& tables = app.Get<Tables>();
    const Data& data = app.Get<Data>();
    if (item.IsGem()) {
        const auto gem = ToGemFacade(tables, item, data.account.Get().itemScheme.scheme);
        return gem ? GachaCardContent{gem->title + "碎片", gem->imageUri, gem->quality, {}}
                   : unknownItem;
    }
    const auto piece = ToLookFacade(tables, item, true, GetMyLevel(app));
    return piece
               ? GachaCardContent{piece->title, piece->imageUri, piece->quality, piece->attributes}
               : unknownItem;
}

GachaCard::GachaCard(Object& object, const ItemFromChest& drawn, GachaChest& chest)
    : Component(object),
      ui(app.Get<UiKit>()),
      drawn(drawn),
      chest(chest),
      levelBeforeDraw(GetItemLevel(drawn.before)),
      levelAfterDraw(GetItemLevel(drawn.after)),
      hasLevelUp(levelBeforeDraw.level != levelAfterDraw.level),
      holder(GetOrAddRect(object)),
      glowImage(holder.AddChild("light").Place(43, 15, 0, 0).Add<Image>("light")),
      itemPicture(holder.AddChild("piece")),
      title(holder.AddChild("title")),
      progressBar(holder.AddChild("progressHolder")) {
    if (hasLevelUp && !drawn.delta.IsGem()) AddLevelPanels();
    const float height =
        levelUpPanels.empty() ? ui.Dp(28) : ui.Dp(36) + levelUpPanels[0]->size.y - ui.Dp(8);
    holder.setTransform(ui.Dp(43), height, ui.Dp(2) + ui.xPad(), (ui.screenHeight - height) / 2);
    holder.acceptsTouches = false;
    AddItemPicture();
    AddProgressBar();
}

GachaCard::Level GachaCard::GetItemLevel(const LookItem& item) const {
    if (item.IsGem()) return {item.count / unitsPerGem, item.count % unitsPerGem, unitsPerGem};
    const auto [level, count, copiesForNextLevel] = CountToLevel(item.count, drawn.delta.quality);
    return level < LookMaxLevel ? Level{level, count, copiesForNextLevel} : Level{level, count, 0};
}

void GachaCard::AddItemPicture() {
    const GachaCardContent info = GetItemInfo(app, drawn.delta);
    ui.Card(holder).ninePatchCornerSize = ui.Dp(1.5f);
    glowColor = UiKit::GetGlowColor(info.quality);
    itemPicture.setTransform(ui.Dp(7.8f), ui.Dp(7.8f), ui.Dp(17.6f),
                             (holder.size.y - ui.Dp(7.8f)) / 2);
    ui.Card(itemPicture);
    Rect& quality = itemPicture.AddChild("quality").Place(7, 7, 0.4f, 0.4f);
    UiKit::QualityImage(quality.Add<Image>(), info.quality);
    quality.AddChild("image").Place(6, 6, 0.5f, 0.5f).Add<Image>(info.picture);
    auto& name = title.Place(43, 3, 0, 13)
                     .Add<Label>(info.title + " " + SignMultiplication + " " +
                                     std::to_string(drawn.delta.count),
                                 ui.Font(20, UiKit::title, Align::Centre, true));
    UiKit::QualityTitle(name, info.quality);
}

void GachaCard::AddProgressBar() {
    progressBar.Place(20, 2, 11.5f, 18).Add<Image>("", UiKit::gray).cornerRadius = ui.Dp(1);
    progressFill =
        &progressBar.AddChild("progressCurrent").Place(20, 2, 0, 0).Add<Image>("", UiKit::blue);
    progressFill->cornerRadius = ui.Dp(1);
    progressFill->fillMode = Image::FillMode::FromLeft;
    progress = &progressBar.AddChild("progressText")
                    .Place(20, 2, 0, 0)
                    .Add<Label>("", ui.Font(13, UiKit::title, Align::Centre, true));
    result = &holder.AddChild("content")
                  .Place(43, 3, 0, 21)
                  .Add<Label>("", ui.Font(15, UiKit::black, Align::Centre));
    ShowItemProgress(levelBeforeDraw);
}

void GachaCard::ShowItemProgress(const Level& level) {
    const bool isFull = level.copiesForNextLevel == 0;
    progress->text =
        isFull ? "满级"
               : std::to_string(level.count) + " / " + std::to_string(level.copiesForNextLevel);
    progress->style.color = isFull ? UiKit::white : UiKit::title;
    AddOutline(*progress, isFull ? UiKit::blue : Color(0));
    progressFill->fillAmount = level.GetFractionOfNextLevel();
}

void GachaCard::AddLevelPanels() {
    AddLevelPanel(drawn.before, levelBeforeDraw.level, 2);
    AddLevelPanel(drawn.after, levelAfterDraw.level, 22);
    const float height = std::max(levelUpPanels[0]->size.y, levelUpPanels[1]->size.y);
    for (Rect* panel : levelUpPanels) panel->setHeight(height);
}

void GachaCard::AddLevelPanel(const LookItem& item, int level, float left) {
    const auto [keys, values] = GetItemInfo(app, item).attributes;
    Rect& panel = *levelUpPanels.emplace_back(&holder.AddChild("level").Place(19, 8, left, 26));
    panel.Add<Image>("corner", UiKit::whiteLight);
    panel.AddChild("title")
        .Place(19, 3, 0, 2)
        .Add<Label>("等级 " + std::to_string(level),
                    ui.Font(15, UiKit::title, Align::Centre, true));
    float height = 0;
    const auto column = [&](const std::string& text, float width, float x, Align align) {
        Rect& place = panel.AddChild("column").Place(width, 1, x, 6);
        auto& label = place.Add<Label>(text, ui.Font(13, UiKit::black, align));
        label.spacing = {ui.Dp(1.2f), ui.Dp(1.2f)};
        label.verticalAlign = 0;
        height = std::max(height, label.GetTextSize(place.size.x).y);
        place.setHeight(height);
    };
    column(keys, 10, 2, Align::Left);
    column(values, 8, 9, Align::Right);
    panel.setHeight(ui.Dp(8) + height);
}

void GachaCard::Start() { app.loop.Run(*this, Show()); }

// Runs an animation step by step. If the player taps, the rest of it runs faster.
Task<> GachaCard::Animate(double seconds, std::function<void(float)> step) {
    for (double elapsed = 0; elapsed < seconds;) {
        co_await NextFrame(app.loop);
        elapsed += Clock::frameDuration * timeScale;
        step(float(std::min(elapsed / seconds, 1.0)));
    }
}

Task<> GachaCard::Show() {
    const glm::vec2 middle = itemPicture.position, top = middle + glm::vec2(0, holder.size.y / 2);
    const glm::vec2 above = top - glm::vec2(0, ui.Dp(3.6f) + itemPicture.size.y / 2);
    for (Rect* hidden : {&title, &progressBar, &result->rect}) hidden->alpha = 0;
    for (Rect* panel : levelUpPanels) panel->alpha = 0;
    SetBackgroundAlpha(0);
    co_await AnimateItemFlyIn();
    co_await Animate(0.3, [=, this](float animationProgress) {
        SetBackgroundAlpha(animationProgress);
        itemPicture.position = glm::mix(middle, above, float(EaseOut(animationProgress)));
    });
    co_await Animate(0.3, [this](float animationProgress) {
        title.alpha = progressBar.alpha = animationProgress;
    });
    co_await AnimateProgressBar();
    result->text = GetDrawResultText();
    co_await WaitForAnimation(0.3);
    co_await Animate(0.3,
                     [this](float animationProgress) { result->rect.alpha = animationProgress; });
    if (!levelUpPanels.empty()) {
        co_await WaitForAnimation(0.5);
        for (Rect* panel : levelUpPanels)
            co_await Animate(
                0.5, [panel](float animationProgress) { panel->alpha = animationProgress; });
    }
    isAnimationDone = true;
}

// Moves the item from the chest to the middle of the card, at first a little too far.
Task<> GachaCard::AnimateItemFlyIn() {
    const glm::vec2 middle = itemPicture.position;
    const glm::vec2 offset = chest.GetChestOpeningPosition() - itemPicture.GetScreenBox().Middle();
    chest.PlayItemLeavesChestEffect(drawn.delta.quality);
    co_await Animate(0.45, [=, this](float animationProgress) {
        const auto eased = float(EaseBack(animationProgress));
        itemPicture.position = middle + offset * (1 - eased);
        itemPicture.scale = glm::vec2(0.2f + 0.8f * eased);
        itemPicture.rotation = 200 * (1 - float(EaseOut(animationProgress)));
    });
    chest.PlayItemLandingEffect(drawn.delta.quality);
}

void GachaCard::SetBackgroundAlpha(float alpha) {
    for (Graphic* face : holder.Graphics()) static_cast<Image*>(face)->color.a = alpha;
    glowImage.color = glowColor * Color(1, 1, 1, alpha);
}

Task<> GachaCard::AnimateProgressBar() {
    constexpr double fullDuration = 0.8;
    if (levelBeforeDraw.copiesForNextLevel == 0) co_return;
    const auto fillTo = [this](float from, float to) {
        return Animate(fullDuration * std::max(to - from, 0.0f),
                       [=, this](float animationProgress) {
                           progressFill->fillAmount = std::lerp(from, to, animationProgress);
                       });
    };
    co_await fillTo(levelBeforeDraw.GetFractionOfNextLevel(),
                    hasLevelUp ? 1 : levelAfterDraw.GetFractionOfNextLevel());
    if (hasLevelUp) co_await fillTo(0, levelAfterDraw.GetFractionOfNextLevel());
    ShowItemProgress(levelAfterDraw);
}

std::string GachaCard::GetDrawResultText() const {
    const bool isGem = drawn.delta.IsGem();
    const std::string left =
        std::to_string(levelAfterDraw.copiesForNextLevel - levelAfterDraw.count);
    const std::string level = std::to_string(levelAfterDraw.level),
                      after = std::to_string(levelBeforeDraw.level + 1);
    if (drawn.delta.quality < 1) return "更新游戏后就能看到了";
    if (levelBeforeDraw.copiesForNextLevel == 0)
        return drawn.delta.moon > 0 ? "已满级，返还 <sprite name=\"moon\">" +
                                          std::to_string(drawn.delta.moon) + " 月尘"
                                    : "已满级，返还 <sprite name=\"star\">" +
                                          std::to_string(drawn.delta.star) + " 星尘";
    if (hasLevelUp) return isGem ? "已有 " + level + " 颗了！" : "升到 " + level + " 级了！";
    return isGem ? "再 " + left + " 个碎片生成 " + after + " 颗"
                 : "再 " + left + " 个升到 " + after + " 级";
}
