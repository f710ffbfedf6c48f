#include "engine/screen/canvas/TextPainter.h"

#include "engine/screen/canvas/Canvas.h"

// Returns a colour of the rainbow: from blue over violet and pink to orange, and back over red and
// purple. Yellow and green are left out, because they are hard to read on white.
static Color GetRainbowColor(float phase) {
    static constexpr glm::vec3 colours[] = {{0.13f, 0.47f, 0.9f}, {0.47f, 0.33f, 0.95f},
                                            {0.87f, 0.22f, 0.6f}, {0.88f, 0.36f, 0.05f},
                                            {0.84f, 0.2f, 0.32f}, {0.62f, 0.25f, 0.8f}};
    constexpr int count = std::size(colours);
    const float position = count * glm::fract(phase);
    const int firstColor = int(position) % count;
    return {glm::mix(colours[firstColor], colours[(firstColor + 1) % count],
                     position - float(firstColor)),
            1};
}

void TextPainter::Draw(float alpha, double time) {
    const float phase = float(std::fmod(time * 0.5, 1.0));
    for (const auto& glyph : layout.glyphs) {
        const TextStyle& style = layout.styles[glyph.styleIndex];
        if (!style.picture.empty()) {
            DrawPicture(glyph, alpha);
            continue;
        }
        const bool isColourful = canvas.fonts.IsColourFont(glyph.fontFaceIndex);
        Color color = isColourful ? Color(1) : style.color;
        if (style.rainbowColourStep > 0 && !isColourful)
            color = GetRainbowColor(phase - style.rainbowColourStep * glyph.position.x /
                                                float(glyph.fontSize));
        DrawGlyph(glyph, 0, color * Color(1, 1, 1, alpha));
    }
}

void TextPainter::DrawOutline(int pixels, Color color) {
    for (const auto& glyph : layout.glyphs)
        if (layout.styles[glyph.styleIndex].picture.empty() &&
            !canvas.fonts.IsColourFont(glyph.fontFaceIndex))
            DrawGlyph(glyph, pixels, color);
}

void TextPainter::DrawGlyph(const TextLayout::Glyph& glyph, int outlineWidth, Color color) {
    const std::uint64_t key = std::uint64_t(glyph.fontFaceIndex + 1) << 40 |
                              std::uint64_t(outlineWidth) << 32 |
                              std::uint64_t(glyph.fontSize) << 16 | glyph.glyphIndex;
    const TextureRegion region = painter.atlas.GetOrAddImage(key, [&] {
        return canvas.fonts.DrawGlyph(glyph.fontFaceIndex, glyph.glyphIndex, glyph.fontSize,
                                      outlineWidth);
    });
    const glm::vec2 topLeft =
        textTopLeft + glm::vec2(glyph.position.x, -glyph.position.y) + region.offset;
    painter.DrawQuad(
        {{topLeft.x, topLeft.y - region.size.y}, {topLeft.x + region.size.x, topLeft.y}}, region,
        color);
}

void TextPainter::DrawPicture(const TextLayout::Glyph& glyph, float alpha) {
    const auto size = float(glyph.fontSize);
    const float pictureSize = size * 1.1f;
    const glm::vec2 bottomLeft =
        textTopLeft +
        glm::vec2(glyph.position.x, -glyph.position.y - pictureSize / 2 + size * 0.38f);
    const TextureRegion region =
        canvas.pictures.Get(layout.styles[glyph.styleIndex].picture, glm::vec2(pictureSize));
    if (region.texture)
        painter.DrawQuad({glm::round(bottomLeft), glm::round(bottomLeft + pictureSize)}, region,
                         Color(1, 1, 1, alpha));
}
