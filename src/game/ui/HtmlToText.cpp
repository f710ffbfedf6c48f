#include "game/ui/HtmlToText.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>

#include "engine/core/Unicode.h"

static std::string ToLowerCase(std::string_view text) {
    std::string lower(text);
    std::ranges::transform(lower, lower.begin(),
                           [](unsigned char c) { return char(std::tolower(c)); });
    return lower;
}

// Reads an HTML entity, such as "&amp;" or "&#38;", and adds its character to `text`. Returns how
// many bytes were read. Of an unknown entity, only the "&" is read, so it remains as it is written.
static std::size_t ReadEntity(std::string_view page, std::string& text) {
    static constexpr std::pair<std::string_view, std::string_view> namedEntities[] = {
        {"amp", "&"},  {"lt", "<"},    {"gt", ">"},    {"quot", "\""},
        {"nbsp", " "}, {"ldquo", "“"}, {"rdquo", "”"}, {"middot", "·"}};
    const std::size_t end = page.substr(0, 10).find(';');
    if (end != page.npos) {
        std::string_view name = page.substr(1, end - 1);
        for (const auto& [entity, letter] : namedEntities)
            if (name == entity) {
                text += letter;
                return end + 1;
            }
        if (name.starts_with('#')) {
            name.remove_prefix(1);
            const int base = name.starts_with('x') || name.starts_with('X') ? 16 : 10;
            if (base == 16) name.remove_prefix(1);
            unsigned code = 0;
            const char* last = name.data() + name.size();
            const bool isNumber =
                !name.empty() && std::from_chars(name.data(), last, code, base).ptr == last;
            if (isNumber && IsDisplayableCharacter(code)) {
                text += EncodeUtf8(std::u32string(1, code));
                return end + 1;
            }
        }
    }
    text += '&';
    return 1;
}

static void EndLine(std::string& text) {
    // Remove the "# " of a heading that has no text.
    if (text == "# " || text.ends_with("\n\n# "))
        text.resize(text.size() - std::min<std::size_t>(text.size(), 3));
    while (text.ends_with(' ')) text.pop_back();
    if (!text.empty() && !text.ends_with('\n')) text += '\n';
}

std::string HtmlToText(std::string_view page) {
    const std::string lower = ToLowerCase(page);
    if (lower.find("<html") == lower.npos && lower.find("<!doctype") == lower.npos &&
        lower.find("<p") == lower.npos)
        return std::string(page);
    constexpr std::array hiddenTags = {"script", "style", "title"};
    constexpr std::array inlineTags = {"a", "b", "i", "u", "em", "span", "strong", "font", "small"};

    std::string text;
    for (std::size_t position = 0; position < page.size();) {
        if (page[position] == '&') {
            position += ReadEntity(page.substr(position), text);
        } else if (page[position] != '<') {
            const bool isBlank = std::isspace(static_cast<unsigned char>(page[position]));
            if (!isBlank)
                text += page[position];
            else if (!text.empty() && !text.ends_with(' ') && !text.ends_with('\n'))
                text += ' ';
            ++position;
        } else if (lower.compare(position, 4, "<!--") == 0) {
            position = std::min(lower.find("-->", position), page.size() - 3) + 3;
        } else {
            const std::size_t end = std::min(lower.find('>', position), page.size() - 1);
            const bool isClosingTag = lower.compare(position, 2, "</") == 0;
            const std::size_t from = position + 1 + isClosingTag;
            const std::size_t to = std::min(lower.find_first_of(" \t\r\n/>", from), end);
            const std::string name = lower.substr(from, std::max(to, from) - from);
            position = end + 1;
            if (!isClosingTag && std::ranges::count(hiddenTags, name)) {
                position = std::min(lower.find("</" + name, position), page.size());
                continue;
            }
            if (std::ranges::count(inlineTags, name)) continue;
            EndLine(text);
            const bool isHeading = name.size() == 2 && name[0] == 'h' && std::isdigit(name[1]);
            if (isHeading && !isClosingTag) text += text.empty() ? "# " : "\n# ";
        }
    }
    EndLine(text);
    return text;
}
