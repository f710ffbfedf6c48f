#pragma once
#include <doctest/doctest.h>

#include <numeric>

#include "game/ui/view/UiKit.h"
#include "tests/ui/Dialogs.h"

// Checks the positions and sizes of a screen's elements.

// A length in a layout, as a sum of measures. Plain numbers are layout units. The other measures
// depend on the phone or on the height of a text.
struct LayoutLength {
    enum LayoutMeasure {
        LayoutUnit,
        ScreenWidth,
        ScreenHeight,
        SideMargin,
        TopInset,
        BottomInset,
        TabBarHeight,
        LineHeight,
        SheetGap,
        TextHeight,
        StoryHeight
    };

    constexpr LayoutLength(float units) { measureFactors[LayoutUnit] = units; }
    constexpr LayoutLength(LayoutMeasure measure) { measureFactors[measure] = 1; }
    constexpr LayoutLength AddScaled(float factor, const LayoutLength& other) const {
        LayoutLength sum = *this;
        for (std::size_t i = 0; i < measureFactors.size(); ++i)
            sum.measureFactors[i] += factor * other.measureFactors[i];
        return sum;
    }
    std::array<float, StoryHeight + 1> measureFactors{};
};
constexpr LayoutLength operator+(const LayoutLength& a, const LayoutLength& b) {
    return a.AddScaled(1, b);
}
constexpr LayoutLength operator-(const LayoutLength& a, const LayoutLength& b) {
    return a.AddScaled(-1, b);
}
constexpr LayoutLength operator/(const LayoutLength& a, float b) {
    return LayoutLength(0.0f).AddScaled(1 / b, a);
}

constexpr LayoutLength W = LayoutLength::ScreenWidth, H = LayoutLength::ScreenHeight;
constexpr LayoutLength x = LayoutLength::SideMargin;  // side margin on a wide screen
constexpr LayoutLength top = LayoutLength::TopInset, bottom = LayoutLength::BottomInset,
                       bar = LayoutLength::TabBarHeight;
constexpr LayoutLength line = LayoutLength::LineHeight, lines = line + line;
// Gap below an action sheet; 0 on phones with a bottom inset.
constexpr LayoutLength sheetGap = LayoutLength::SheetGap;
constexpr LayoutLength text = LayoutLength::TextHeight, story = LayoutLength::StoryHeight;

struct ExpectedRect {
    std::string path;
    LayoutLength width, height, left, top;  // position: from the parent's top left corner
};

inline void CheckRects(const Object& screen, const std::vector<ExpectedRect>& expected,
                       float textHeight = 0, float storyHeight = 0) {
    const UiKit& ui = screen.app.Get<UiKit>();
    const float inset = ui.getiPhoneXBottom();
    const decltype(LayoutLength::measureFactors) measures = {ui.unit,
                                                             ui.screenWidth,
                                                             ui.screenHeight,
                                                             ui.xPad(),
                                                             ui.getiPhoneXTop(),
                                                             inset,
                                                             ui.getTabbarHeight(),
                                                             ui.lineHeight,
                                                             inset > 0 ? 0 : ui.Dp(2),
                                                             textHeight,
                                                             storyHeight};
    const auto pixels = [&](const LayoutLength& length) {
        return std::inner_product(measures.begin(), measures.end(), length.measureFactors.begin(),
                                  0.f);
    };
    for (const ExpectedRect& element : expected) {
        CAPTURE(element.path);
        const Rect* rect = Find(screen, element.path);
        REQUIRE(rect);
        const glm::vec2 parentSize = rect->parent ? rect->parent->size : rect->size, corner(0, 1);
        glm::vec2 position =
            rect->anchor * parentSize + rect->position + (corner - rect->pivot) * rect->size;
        const bool isFromRight = rect->anchor.x == 1;
        if (isFromRight) position.x += rect->size.x - pixels(element.width);
        CHECK(std::abs(rect->size.x - pixels(element.width)) <= 1);
        CHECK(std::abs(rect->size.y - pixels(element.height)) <= 1);
        CHECK(std::abs(position.x - pixels(element.left)) <= 1);
        CHECK(std::abs(parentSize.y - position.y - pixels(element.top)) <= 1);
    }
}
