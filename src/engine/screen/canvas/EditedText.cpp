#include "engine/screen/canvas/EditedText.h"

#include <algorithm>

#include "engine/screen/canvas/Markup.h"

void EditedText::Set(std::u32string newText) {
    text = std::move(newText);
    caret = selectionAnchor = text.size();
}

bool EditedText::Insert(std::u32string_view added) {
    const bool hadSelection = EraseSelection();
    if (characterLimit > 0)
        added = added.substr(0, characterLimit - std::min(characterLimit, text.size()));
    text.insert(caret, added);
    caret = selectionAnchor = caret + added.size();
    return hadSelection || !added.empty();
}

bool EditedText::Erase(std::size_t start, std::size_t end) {
    text.erase(start, end - start);
    caret = selectionAnchor = start;
    return start < end;
}

void EditedText::MoveCaretTo(std::size_t position, bool extendsSelection) {
    caret = std::min(position, text.size());
    if (!extendsSelection) selectionAnchor = caret;
}

std::size_t EditedText::GetPreviousCaretPosition(std::size_t position) const {
    while (position > 0 && ExtendsGrapheme(text, --position)) {
    }
    return position;
}

std::size_t EditedText::GetNextCaretPosition(std::size_t position) const {
    if (position < text.size()) ++position;
    while (position < text.size() && ExtendsGrapheme(text, position)) ++position;
    return position;
}

// Selects the characters between two spaces or punctuation marks. In Chinese this can be more than
// one word, because there are no spaces between words.
void EditedText::SelectWordAt(std::size_t position) {
    const auto isInWord = [&](std::size_t i) {
        static constexpr std::u32string_view separators = U" \n，。！？、；：,.!?;:";
        return separators.find(text[i]) == separators.npos;
    };
    selectionAnchor = caret = std::min(position, text.size());
    while (selectionAnchor > 0 && isInWord(selectionAnchor - 1)) --selectionAnchor;
    while (caret < text.size() && isInWord(caret)) ++caret;
}
