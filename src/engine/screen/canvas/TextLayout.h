#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "engine/screen/canvas/TextStyle.h"

class Fonts;
struct StyledText;

// Extra pixels below a line that was wrapped, and below the last line of a paragraph.
struct LineSpacing {
    float spaceBelowLine = 0, spaceBelowParagraph = 0;
    bool operator==(const LineSpacing&) const = default;
};

// A text that was broken into lines. Positions are relative to the top left corner of the area
// whose width was given to LayOutText, or of the text itself if that width was infinite. x grows to
// the right and y grows downward.
struct TextLayout {
    struct Glyph {  // a letter, symbol or image, and where it is drawn
        std::uint16_t fontFaceIndex, glyphIndex, fontSize, styleIndex;  // font size in pixels
        glm::vec2 position;  // the glyph's position on the baseline
    };
    struct TextLink {    // the part of a link that is on one line
        std::string id;  // ID in the markup <link=ID>; identifies what was clicked
        Box box;
    };
    struct TextLine {
        std::uint32_t firstCharacter;
        std::uint32_t endCharacter;  // index of the character after the line's last one
        float top, height;           // pixels
        float right;                 // position of the line's right end in pixels
    };

    // GetCaretBox returns where a caret before this character is drawn. FindNearestCharacter
    // returns the index at which the caret is nearest to a point.
    Box GetCaretBox(std::uint32_t characterIndex) const;
    std::uint32_t FindNearestCharacter(glm::vec2 point) const;

    glm::vec2 size{0};  // pixels
    std::vector<Glyph> glyphs;
    std::vector<TextLink> links;  // one entry for each line on which a link appears
    std::vector<TextStyle> styles;
    std::vector<TextLine> lines;
    std::vector<float> characterPositions;  // left edge of each character, right edge of the last
};

TextLayout LayOutText(const StyledText& text, float width, LineSpacing spacing, Fonts& fonts);
