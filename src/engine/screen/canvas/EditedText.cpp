#include "engine/screen/canvas/EditedText.h"

#include <algorithm>

#include "engine/screen/canvas/Markup.h"

void EditedText::Set(std::u32string next) {
    text = std::move(next);
    caret = selectionAnchor = text.size();
}

bool EditedText::Insert(std::u32string_view added) {
    const bool isErased = EraseSelected();
    if (limit > 0) added = added.substr(0, limit - std::min(limit, text.size()));
    text.insert(caret, added);
    caret = selectionAnchor = caret + added.size();
    return isErased || !added.empty();
}

bool EditedText::Erase(std::size_t from, std::size_t to) {
    text.erase(from, to - from);
    caret = selectionAnchor = from;
    return from < to;
}

void EditedText::MoveTo(std::size_t place, bool selects) {
    caret = std::min(place, text.size());
    if (!selects) selectionAnchor = caret;
}

std::size_t EditedText::Previous(std::size_t place) const {
    while (place > 0 && ExtendsGrapheme(text, --place)) {
    }
    return place;
}

std::size_t EditedText::Next(std::size_t place) const {
    if (place < text.size()) ++place;
    while (place < text.size() && ExtendsGrapheme(text, place)) ++place;
    return place;
}

// Selects the characters between two spaces or punctuation marks. In Chinese this can be more than
// one word, because there are no spaces between words.
void EditedText::SelectWord(std::size_t place) {
    const auto isInWord = [&](std::size_t i) {
        static constexpr std::u32string_view ends = U" \n，。！？、；：,.!?;:";
        return ends.find(text[i]) == ends.npos;
    };
    selectionAnchor = caret = std::min(place, text.size());
    while (selectionAnchor > 0 && isInWord(selectionAnchor - 1)) --selectionAnchor;
    while (caret < text.size() && isInWord(caret)) ++caret;
}
