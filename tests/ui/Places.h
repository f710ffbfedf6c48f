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

    constexpr Length(float units) { of[Unit] = units; }
    constexpr Length(Measure measure) { of[measure] = 1; }
    constexpr Length Plus(float share, const Length& other) const {
        Length sum = *this;
        for (std::size_t i = 0; i < of.size(); ++i) sum.of[i] += share * other.of[i];
        return sum;
    }
    std::array<float, Story + 1> of{};
};
constexpr Length operator+(const Length& a, const Length& b) { return a.Plus(1, b); }
constexpr Length operator-(const Length& a, const Length& b) { return a.Plus(-1, b); }
constexpr Length operator/(const Length& a, float b) { return Length(0.0f).Plus(1 / b, a); }

constexpr Length W = Length::Width, H = Length::Height;  // size of the screen
constexpr Length x = Length::Column;                     // side margin on a wide screen
constexpr Length top = Length::Top, bottom = Length::Bottom, bar = Length::Bar;
constexpr Length line = Length::Line, lines = line + line;
constexpr Length gap = Length::SheetGap;  // below an action sheet; 0 on phones with a bottom inset
constexpr Length text = Length::Text, story = Length::Story;

struct Place {
    std::string path;
    Length width, height, left, top;  // relative to the parent element
};

inline void CheckPlaces(const Object& shown, const std::vector<Place>& places, float textHeight = 0,
                        float storyHeight = 0) {
    const UiKit& ui = shown.app.Get<UiKit>();
    const float inset = ui.getiPhoneXBottom();
    const decltype(Length::of) measures = {ui.unit,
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
        return std::inner_product(measures.begin(), measures.end(), length.of.begin(), 0.f);
    };
    for (const Place& place : places) {
        CAPTURE(place.path);
        const Rect* rect = Find(shown, place.path);
        REQUIRE(rect);
        const glm::vec2 around = rect->parent ? rect->parent->size : rect->size, corner(0, 1);
        glm::vec2 at = rect->anchor * around + rect->position + (corner - rect->pivot) * rect->size;
        const bool isFromRight = rect->anchor.x == 1;
        if (isFromRight) at.x += rect->size.x - pixels(place.width);
        CHECK(std::abs(rect->size.x - pixels(place.width)) <= 1);
        CHECK(std::abs(rect->size.y - pixels(place.height)) <= 1);
        CHECK(std::abs(at.x - pixels(place.left)) <= 1);
        CHECK(std::abs(around.y - at.y - pixels(place.top)) <= 1);
    }
}
