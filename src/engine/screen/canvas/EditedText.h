#pragma once
#include <cstddef>
#include <string>
#include <string_view>

// A text with a caret and a selection, and the operations of the editing keys. A position is a
// place between two characters; 0 is before the first one. An emoji can consist of several
// characters, such as a family. GetPreviousCaretPosition and GetNextCaretPosition skip all of them
// at once.
class EditedText {
public:
    void Set(std::u32string text);           // moves the caret to the end of the text
    bool Insert(std::u32string_view added);  // replaces the selection; cuts what exceeds the limit
    bool Erase(std::size_t start, std::size_t end);
    bool EraseSelection() { return Erase(GetSelectionStart(), GetSelectionEnd()); }

    void MoveCaretTo(std::size_t position, bool extendsSelection);
    void SelectWordAt(std::size_t position);
    std::size_t GetPreviousCaretPosition(std::size_t position) const;
    std::size_t GetNextCaretPosition(std::size_t position) const;

    const std::u32string& Text() const { return text; }
    std::u32string_view GetSelectedText() const {
        return std::u32string_view(text).substr(GetSelectionStart(),
                                                GetSelectionEnd() - GetSelectionStart());
    }
    std::size_t Caret() const { return caret; }
    std::size_t GetSelectionStart() const {
        return caret < selectionAnchor ? caret : selectionAnchor;
    }
    std::size_t GetSelectionEnd() const {
        return caret < selectionAnchor ? selectionAnchor : caret;
    }

    std::size_t characterLimit = 0;  // max number of characters; 0: unlimited

private:
    std::u32string text;
    std::size_t caret = 0;
    std::size_t selectionAnchor = 0;  // the text between this position and the caret is selected
};
