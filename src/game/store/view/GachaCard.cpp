#include "game/store/view/GachaCard.h"

#include "engine/core/Easing.h"
#include "game/data/Data.h"
#include "game/data/GemSlots.h"
#include "game/data/Gems.h"
#include "game/data/Looks.h"
#include "game/data/Progress.h"
#include "game/data/StructMe.h"
#include "game/store/Prices.h"
#include "game/store/view/GachaChest.h"
#include "game/ui/view/TextOutline.h"

// What a card shows of an item or of a gem.
struct DrawnThing {
    std::string title, picture;
    int quality = 0;
    AttrsWrapper::Span attributes;
};

// Stands for items that only the game server knows, because it is newer than this version.
static const DrawnThing unknown{"神秘装备", "empty", 1, {}};

static DrawnThing Describe(const App& app, const LookItem& item) {
    const Tables& tables = app.Get<Tables>();
    const Data& data = app.Get<Data>();
    if (item.IsGem()) {
        const auto gem = ToGemFacade(tables, item, data.account.Get().itemScheme.scheme);
        return gem ? DrawnThing{gem->title + "碎片", gem->imageUri, gem->quality, {}} : unknown;
    }
    const auto piece = ToLookFacade(tables, item, true, GetMyLevel(app));
    return piece ? DrawnThing{piece->title, piece->imageUri, piece->quality, piece->attributes}
                 : unknown;
}

GachaCard::GachaCard(Object& object, const Drawn& drawn, GachaChest& chest)
    : Component(object),
      ui(app.Get<UiKit>()),
      drawn(drawn),
      chest(chest),
      old(LevelOf(drawn.before)),
      next(LevelOf(drawn.after)),
      hasLevelUp(old.level != next.level),
      holder(GetOrAddRect(object)),
      light(holder.AddChild("light").Place(43, 15, 0, 0).Add<Image>("light")),
      piece(holder.AddChild("piece")),
      title(holder.AddChild("title")),
      bar(holder.AddChild("progressHolder")) {
    if (hasLevelUp && !drawn.delta.IsGem()) AddLevels();
    const float height = levels.empty() ? ui.Dp(28) : ui.Dp(36) + levels[0]->size.y - ui.Dp(8);
    holder.setTransform(ui.Dp(43), height, ui.Dp(2) + ui.xPad(), (ui.screenHeight - height) / 2);
    holder.takesTouch = false;
    AddFace();
    AddBar();
}

GachaCard::Level GachaCard::LevelOf(const LookItem& item) const {
    if (item.IsGem()) return {item.count / unitsPerGem, item.count % unitsPerGem, unitsPerGem};
    const auto [level, count, most] = CountToLevel(item.count, drawn.delta.quality);
    return level < LookMaxLevel ? Level{level, count, most} : Level{level, count, 0};
}

void GachaCard::AddFace() {
    const DrawnThing thing = Describe(app, drawn.delta);
    ui.Card(holder).corner = ui.Dp(1.5f);
    glow = UiKit::GetGlowColor(thing.quality);
    piece.setTransform(ui.Dp(7.8f), ui.Dp(7.8f), ui.Dp(17.6f), (holder.size.y - ui.Dp(7.8f)) / 2);
    ui.Card(piece);
    Rect& quality = piece.AddChild("quality").Place(7, 7, 0.4f, 0.4f);
    UiKit::QualityImage(quality.Add<Image>(), thing.quality);
    quality.AddChild("image").Place(6, 6, 0.5f, 0.5f).Add<Image>(thing.picture);
    auto& name = title.Place(43, 3, 0, 13)
                     .Add<Label>(thing.title + " " + SignMultiplication + " " +
                                     std::to_string(drawn.delta.count),
                                 ui.Font(20, UiKit::title, Align::Centre, true));
    UiKit::QualityTitle(name, thing.quality);
}

void GachaCard::AddBar() {
    bar.Place(20, 2, 11.5f, 18).Add<Image>("", UiKit::gray).radius = ui.Dp(1);
    fill = &bar.AddChild("progressCurrent").Place(20, 2, 0, 0).Add<Image>("", UiKit::blue);
    fill->radius = ui.Dp(1);
    fill->fillMode = Image::FillMode::FromLeft;
    progress = &bar.AddChild("progressText")
                    .Place(20, 2, 0, 0)
                    .Add<Label>("", ui.Font(13, UiKit::title, Align::Centre, true));
    result = &holder.AddChild("content")
                  .Place(43, 3, 0, 21)
                  .Add<Label>("", ui.Font(15, UiKit::black, Align::Centre));
    ShowProgress(old);
}

void GachaCard::ShowProgress(const Level& shown) {
    const bool isFull = shown.required == 0;
    progress->text =
        isFull ? "满级" : std::to_string(shown.count) + " / " + std::to_string(shown.required);
    progress->style.color = isFull ? UiKit::white : UiKit::title;
    AddOutline(*progress, isFull ? UiKit::blue : Color(0));
    fill->fillAmount = shown.Share();
}

void GachaCard::AddLevels() {
    AddColumns(drawn.before, old.level, 2);
    AddColumns(drawn.after, next.level, 22);
    const float height = std::max(levels[0]->size.y, levels[1]->size.y);
    for (Rect* panel : levels) panel->setHeight(height);
}

void GachaCard::AddColumns(const LookItem& item, int level, float left) {
    const auto [keys, values] = Describe(app, item).attributes;
    Rect& panel = *levels.emplace_back(&holder.AddChild("level").Place(19, 8, left, 26));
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
        height = std::max(height, label.Preferred(place.size.x).y);
        place.setHeight(height);
    };
    column(keys, 10, 2, Align::Left);
    column(values, 8, 9, Align::Right);
    panel.setHeight(ui.Dp(8) + height);
}

void GachaCard::Start() { app.loop.Run(*this, Show()); }

// Runs an animation step by step. If the player taps, the rest of it runs faster.
Task<> GachaCard::Animate(double seconds, std::function<void(float)> step) {
    for (double passed = 0; passed < seconds;) {
        co_await NextFrame(app.loop);
        passed += Clock::step * timeScale;
        step(float(std::min(passed / seconds, 1.0)));
    }
}

Task<> GachaCard::Show() {
    const glm::vec2 middle = piece.position, top = middle + glm::vec2(0, holder.size.y / 2);
    const glm::vec2 above = top - glm::vec2(0, ui.Dp(3.6f) + piece.size.y / 2);
    for (Rect* hidden : {&title, &bar, &result->rect}) hidden->alpha = 0;
    for (Rect* panel : levels) panel->alpha = 0;
    FadeFace(0);
    co_await FlyIn();
    co_await Animate(0.3, [=, this](float share) {
        FadeFace(share);
        piece.position = glm::mix(middle, above, float(EaseOut(share)));
    });
    co_await Animate(0.3, [this](float share) { title.alpha = bar.alpha = share; });
    co_await FillBar();
    result->text = GetResultText();
    co_await Pause(0.3);
    co_await Animate(0.3, [this](float share) { result->rect.alpha = share; });
    if (!levels.empty()) {
        co_await Pause(0.5);
        for (Rect* panel : levels)
            co_await Animate(0.5, [panel](float share) { panel->alpha = share; });
    }
    isDone = true;
}

// Moves the item from the chest to the middle of the card, at first a little too far.
Task<> GachaCard::FlyIn() {
    const glm::vec2 middle = piece.position;
    const glm::vec2 way = chest.Mouth() - piece.ScreenBox().Middle();
    chest.PlayItemOut(drawn.delta.quality);
    co_await Animate(0.45, [=, this](float share) {
        const auto arrived = float(EaseBack(share));
        piece.position = middle + way * (1 - arrived);
        piece.scale = glm::vec2(0.2f + 0.8f * arrived);
        piece.rotation = 200 * (1 - float(EaseOut(share)));
    });
    chest.PlayItemLanding(drawn.delta.quality);
}

void GachaCard::FadeFace(float alpha) {
    for (Graphic* face : holder.Graphics()) static_cast<Image*>(face)->color.a = alpha;
    light.color = glow * Color(1, 1, 1, alpha);
}

Task<> GachaCard::FillBar() {
    constexpr double whole = 0.8;
    if (old.required == 0) co_return;
    const auto fillTo = [this](float from, float to) {
        return Animate(whole * std::max(to - from, 0.0f),
                       [=, this](float share) { fill->fillAmount = std::lerp(from, to, share); });
    };
    co_await fillTo(old.Share(), hasLevelUp ? 1 : next.Share());
    if (hasLevelUp) co_await fillTo(0, next.Share());
    ShowProgress(next);
}

std::string GachaCard::GetResultText() const {
    const bool isGem = drawn.delta.IsGem();
    const std::string left = std::to_string(next.required - next.count);
    const std::string level = std::to_string(next.level), after = std::to_string(old.level + 1);
    if (drawn.delta.quality < 1) return "更新游戏后就能看到它了";
    if (old.required == 0)
        return drawn.delta.moon > 0 ? "已满级，返还 <sprite name=\"moon\">" +
                                          std::to_string(drawn.delta.moon) + " 月尘"
                                    : "已满级，返还 <sprite name=\"star\">" +
                                          std::to_string(drawn.delta.star) + " 星尘";
    if (hasLevelUp) return isGem ? "已有 " + level + " 颗了！" : "升到 " + level + " 级了！";
    return isGem ? "再 " + left + " 个碎片生成 " + after + " 颗"
                 : "再 " + left + " 个升到 " + after + " 级";
}
