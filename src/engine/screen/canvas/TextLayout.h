#pragma once
#include "engine/screen/canvas/Fonts.h"
#include "engine/screen/canvas/Markup.h"

// Extra pixels below a line that was wrapped, and below the last line of a paragraph.
struct LineSpacing {
    float spaceBelowLine = 0, spaceBelowParagraph = 0;
    bool operator==(const LineSpacing&) const = default;
};

// A text that was broken into lines. Positions are relative to its top left corner; x grows to the
// right and y grows downward.
struct TextLayout {
    struct Glyph {
        std::uint16_t fontFaceIndex, glyphIndex, fontSize, styleIndex;
        glm::vec2 position;  // the glyph's position on the baseline
    };
    struct TextLink {
        std::string id;
        Box box;
    };
    struct TextLine {
        // Indexes of the first character, and of the one after the last character.
        std::uint32_t firstCharacter, endCharacter;
        float top, height, right;
    };

    // GetCaretBox returns where a caret before this character is drawn. FindNearestCharacter
    // returns the index of the character that is nearest to a point.
    Box GetCaretBox(std::uint32_t characterIndex) const;
    std::uint32_t FindNearestCharacter(glm::vec2 point) const;

    glm::vec2 size{0};
    std::vector<Glyph> glyphs;
    std::vector<TextLink> links;  // one entry for each line on which a link appears
    std::vector<TextStyle> styles;
    std::vector<TextLine> lines;
    // Left edge of each character, and the right edge of the last one.
    std::vector<float> characterPositions;
};

TextLayout LayOutText(const StyledText& text, float width, LineSpacing spacing, Fonts& fonts);
