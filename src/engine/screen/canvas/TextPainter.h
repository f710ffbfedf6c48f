#pragma once
#include "engine/screen/canvas/TextLayout.h"

class Canvas;
class Painter;

// Draws a text that has been laid out. `textTopLeft` is the origin of the layout's positions, in
// the coordinates of the rectangle.
class TextPainter {
public:
    TextPainter(Canvas& canvas, Painter& painter, const TextLayout& layout, glm::vec2 textTopLeft)
        : canvas(canvas), painter(painter), layout(layout), textTopLeft(textTopLeft) {}

    void Draw(float alpha, double time);  // the time moves the colours of rainbow texts
    // Call it before Draw, because the outline is below the text.
    void DrawOutline(int pixels, Color color);

private:
    void DrawGlyph(const TextLayout::Glyph& glyph, int outlineWidth, Color color);
    void DrawPicture(const TextLayout::Glyph& glyph, float alpha);

    Canvas& canvas;
    Painter& painter;
    const TextLayout& layout;
    const glm::vec2 textTopLeft;
};
