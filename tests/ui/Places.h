#pragma once
#include <doctest/doctest.h>

#include <numeric>

#include "game/ui/view/UiKit.h"
#include "tests/ui/Dialogs.h"

// Checks the positions and sizes of a screen's elements.

// A length in a layout, as a sum of measures. Plain numbers are layout units. The other measures
// depend on the phone or on the height of a text.
struct Length {
    enum Measure { Unit, Width, Height, Column, Top, Bottom, Bar, Line, SheetGap, Text, Story };

    constexpr Length(float units) { amounts[Unit] = units; }
    constexpr Length(Measure measure) { amounts[measure] = 1; }
    constexpr Length AddScaled(float factor, const Length& other) const {
        Length sum = *this;
        for (std::size_t i = 0; i < amounts.size(); ++i)
            sum.amounts[i] += factor * other.amounts[i];
        return sum;
    }
    std::array<float, Story + 1> amounts{};
};
constexpr Length operator+(const Length& a, const Length& b) { return a.AddScaled(1, b); }
constexpr Length operator-(const Length& a, const Length& b) { return a.AddScaled(-1, b); }
constexpr Length operator/(const Length& a, float b) { return Length(0.0f).AddScaled(1 / b, a); }

constexpr Length W = Length::Width, H = Length::Height;  // size of the screen
constexpr Length x = Length::Column;                     // side margin on a wide screen
constexpr Length top = Length::Top, bottom = Length::Bottom, bar = Length::Bar;
constexpr Length line = Length::Line, lines = line + line;
constexpr Length sheetGap =
    Length::SheetGap;  // gap below an action sheet; 0 on phones with a bottom inset
constexpr Length text = Length::Text, story = Length::Story;

struct ExpectedRect {
    std::string path;
    Length width, height, left, top;  // relative to the parent element
};

inline void CheckPlaces(const Object& screen, const std::vector<ExpectedRect>& expected,
                        float textHeight = 0, float storyHeight = 0) {
    const UiKit& ui = screen.app.Get<UiKit>();
    const float inset = ui.getiPhoneXBottom();
    const decltype(Length::amounts) measures = {ui.unit,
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
    const auto pixels = [&](const Length& length) {
        return std::inner_product(measures.begin(), measures.end(), length.amounts.begin(), 0.f);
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
