#include "engine/screen/canvas/TextPainter.h"

#include "engine/screen/canvas/Canvas.h"

// Returns a colour of the rainbow: from blue over violet and pink to orange, and back over red and
// purple. Yellow and green are left out, because they are hard to read on white.
static Color Rainbow(float turn) {
    static constexpr glm::vec3 colours[] = {{0.13f, 0.47f, 0.9f}, {0.47f, 0.33f, 0.95f},
                                            {0.87f, 0.22f, 0.6f}, {0.88f, 0.36f, 0.05f},
                                            {0.84f, 0.2f, 0.32f}, {0.62f, 0.25f, 0.8f}};
    constexpr int count = std::size(colours);
    const float way = count * glm::fract(turn);
    const int from = int(way) % count;
    return {glm::mix(colours[from], colours[(from + 1) % count], way - float(from)), 1};
}

void TextPainter::Draw(float alpha, double time) {
    const float turn = float(std::fmod(time * 0.5, 1.0));
    for (const auto& glyph : layout.glyphs) {
        const TextStyle& look = layout.styles[glyph.style];
        if (!look.picture.empty()) {
            DrawPicture(glyph, alpha);
            continue;
        }
        const bool isColourful = canvas.fonts.IsColourful(glyph.face);
        Color color = isColourful ? Color(1) : look.color;
        if (look.rainbow > 0 && !isColourful)
            color = Rainbow(turn - look.rainbow * glyph.pen.x / float(glyph.size));
        DrawGlyph(glyph, 0, color * Color(1, 1, 1, alpha));
    }
}

void TextPainter::DrawOutline(int pixels, Color color) {
    for (const auto& glyph : layout.glyphs)
        if (layout.styles[glyph.style].picture.empty() && !canvas.fonts.IsColourful(glyph.face))
            DrawGlyph(glyph, pixels, color);
}

void TextPainter::DrawGlyph(const TextLayout::Glyph& glyph, int rim, Color color) {
    const std::uint64_t key = std::uint64_t(glyph.face + 1) << 40 | std::uint64_t(rim) << 32 |
                              std::uint64_t(glyph.size) << 16 | glyph.glyph;
    const TextureRegion patch = painter.atlas.Get(
        key, [&] { return canvas.fonts.Draw(glyph.face, glyph.glyph, glyph.size, rim); });
    const glm::vec2 topLeft = corner + glm::vec2(glyph.pen.x, -glyph.pen.y) + patch.offset;
    painter.Quad({{topLeft.x, topLeft.y - patch.size.y}, {topLeft.x + patch.size.x, topLeft.y}},
                 patch, color);
}

void TextPainter::DrawPicture(const TextLayout::Glyph& glyph, float alpha) {
    const auto size = float(glyph.size);
    const float side = size * 1.1f;
    const glm::vec2 low = corner + glm::vec2(glyph.pen.x, -glyph.pen.y - side / 2 + size * 0.38f);
    const TextureRegion patch =
        canvas.pictures.Get(layout.styles[glyph.style].picture, glm::vec2(side));
    if (patch.texture)
        painter.Quad({glm::round(low), glm::round(low + side)}, patch, Color(1, 1, 1, alpha));
}
