#include "game/ui/view/UiKit.h"

#include <charconv>

#include "engine/core/Easing.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"
#include "game/data/Quality.h"

// A layout unit as a fraction of the column's width.
static constexpr float unitFraction = 0.0213f;

UiKit::UiKit(App& app) {
    app.Get<Window>().size.Watch(*this, [this, &canvas = app.Get<Canvas>()](glm::ivec2 size) {
        SetScreenSize(size);
        canvas.unit = unit;
    });
}

UiKit::UiKit(glm::vec2 screen) { SetScreenSize(screen); }

void UiKit::SetScreenSize(glm::vec2 screen) {
    screenWidth = screen.x;
    screenHeight = screen.y;
    unit = screenWidthPad() * unitFraction;
    lineHeight = std::ceil(unit * 0.0625f);
}

bool UiKit::isPad() const { return screenHeight * 9 / 16 < screenWidth; }
float UiKit::screenWidthPad() const {
    return Window::ComputeColumnWidth({screenWidth, screenHeight});
}
float UiKit::xPad() const { return isPad() ? (screenWidth - screenWidthPad()) / 2 : 0; }

bool UiKit::isiPhoneX() const { return screenHeight != 0 && screenWidth / screenHeight < 0.5f; }
float UiKit::getiPhoneXTop() const { return isiPhoneX() ? std::ceil(Dp(5)) : Dp(1); }
float UiKit::getiPhoneXBottom() const { return isiPhoneX() ? std::ceil(Dp(4)) : 0; }
float UiKit::getTabbarHeight() const { return std::ceil(Dp(7)); }
float UiKit::getStatusHeight() const { return std::ceil(Dp(6)); }

float UiKit::GetFontSize(int size) const {
    switch (size) {
        case 8:
            return Dp(1.125f);
        case 10:
        case 12:
        case 13:
        case 14:
        case 18:
        case 20:
        case 24:
        case 26:
        case 32:
        case 64:
            return Dp(float(size) / 8);
        default:
            return Dp(1.875f);
    }
}

TextStyle UiKit::Font(int size, Color color, Align align, bool bold) const {
    return {.size = GetFontSize(size), .color = color, .bold = bold, .align = align};
}

Color UiKit::GetColorQuality(int quality) {
    return quality == Quality::Rare        ? blue
           : quality == Quality::Epic      ? purple
           : quality == Quality::Legendary ? orange
                                           : faded;
}

Color UiKit::GetGlowColor(int quality) {
    const Color color = quality > Quality::Plain ? GetColorQuality(quality) : blue;
    return color * Color(1, 1, 1, 0.4f);
}

void UiKit::QualityTitle(Label& text, int quality) {
    if (quality >= 1 && quality <= 4) text.style.color = GetColorQuality(quality);
}

void UiKit::QualityImage(Image& image, int quality, bool isMyEnhanceTreasure) {
    static constexpr Color frames[] = {darkLight, blueLight, purpleLight, white};
    image.picture = quality == Quality::Legendary ? "legend"
                    : isMyEnhanceTreasure         ? "EnhanceTreasureCell"
                                                  : "corner";
    if (quality >= 1 && quality <= 4) image.color = frames[quality - 1];
}

Color UiKit::HexToColor(std::string_view hex) {
    if (!hex.starts_with('#') || (hex.size() != 7 && hex.size() != 9)) return white;
    unsigned value = 0;
    const char* end = hex.data() + hex.size();
    if (std::from_chars(hex.data() + 1, end, value, 16).ptr != end) return white;
    if (hex.size() == 7) value = value << 8 | 0xff;
    return Color(value >> 24, value >> 16 & 255, value >> 8 & 255, value & 255) / 255.0f;
}

Rect* UiKit::GetCanvas() {
    std::erase_if(canvases, [](const WeakRef<Rect>& root) { return !root; });
    const auto active =
        std::find_if(canvases.rbegin(), canvases.rend(),
                     [](const WeakRef<Rect>& root) { return !root->object.IsDestroyed(); });
    return active == canvases.rend() ? nullptr : active->Get();
}

Image& UiKit::Shadow(Rect& rect, float strength) const {
    auto& shadow = rect.Add<Image>("shadow", Color(1, 1, 1, strength));
    shadow.acceptsTouches = false;
    shadow.outwardMargin = {{-Dp(1.1f), -Dp(1.45f)}, {Dp(1.1f), Dp(0.75f)}};
    return shadow;
}

Image& UiKit::Card(Rect& rect, Color color) const {
    // The card covers the middle of its shadow, so this part is not drawn. Buttons need the whole
    // shadow, because they are round and do not cover all of the middle.
    Shadow(rect, 0.3f).omitsNinePatchMiddle = true;
    return rect.Add<Image>("corner", color);
}

Label& UiKit::Button(Rect& rect, std::string text, ButtonType type, int fontSize) const {
    Shadow(rect, 0.45f);
    auto& face = rect.Add<Image>("btnSmall");
    face.ninePatchCornerSize = rect.size.y < Dp(7) ? rect.size.y / 2 : Dp(2);
    auto& label = rect.Add<Label>(std::move(text),
                                  Font(fontSize, UiButton::TextColor(type), Align::Centre, true));
    label.verticalAlign = 0.43f;  // centred above the button's darker lower edge
    label.shrinksToFit = true;
    rect.Add<UiButton>(type);
    return label;
}

void UiKit::DimScreenBehind(Rect& rect) const {
    rect.setTransform(screenWidth, screenHeight, 0, 0);
    auto& overlay = rect.Add<Image>("", Color(0, 0, 0, 0));
    AnimateValue<float>(rect.app.loop, overlay, 0, 0.5f, 0.3,
                        [&overlay](float alpha) { overlay.color.a = alpha; });
}

void UiKit::UndimScreen(const Rect& dimmed) const {
    const auto* dimOverlay = dimmed.object.Find<Image>();
    if (!dimOverlay) return;  // the dialog was closed before it was visible
    Rect& screen = dimmed.app.root.AddChild("brightening").Add<Rect>();
    screen.acceptsTouches = false;
    auto& overlay = screen.Add<Image>("", dimOverlay->color);
    AnimateValue<float>(
        dimmed.app.loop, overlay, overlay.color.a, 0, 0.15,
        [&overlay](float alpha) { overlay.color.a = alpha; },
        [&screen] { screen.object.Destroy(); });
}
