#pragma once
#include <cstddef>
#include <string>
#include <string_view>

// A text with a caret and a selection, and what keys do to them. Places are between characters; a
// picture made of several characters, such as a family, is passed over as one.
class EditedText {
public:
    void Set(std::u32string text);           // the caret goes to its end
    bool Insert(std::u32string_view added);  // in place of what is selected, as far as it fits
    bool Erase(std::size_t from, std::size_t to);
    bool EraseSelected() { return Erase(SelectionStart(), SelectionEnd()); }

    void MoveTo(std::size_t place, bool selects);
    void SelectWord(std::size_t place);
    std::size_t Previous(std::size_t place) const;
    std::size_t Next(std::size_t place) const;

    const std::u32string& Text() const { return text; }
    std::u32string_view Selected() const {
        return std::u32string_view(text).substr(SelectionStart(),
                                                SelectionEnd() - SelectionStart());
    }
    std::size_t Caret() const { return caret; }
    std::size_t SelectionStart() const { return caret < selectionAnchor ? caret : selectionAnchor; }
    std::size_t SelectionEnd() const { return caret < selectionAnchor ? selectionAnchor : caret; }

    std::size_t limit = 0;  // of characters; 0: none

private:
    std::u32string text;
    std::size_t caret = 0, selectionAnchor = 0;  // selected is what lies between them
};
