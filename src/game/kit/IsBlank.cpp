#include "game/kit/IsBlank.h"

bool IsBlank(std::string_view text) {
    // No-break, ideographic, line and paragraph; and those between U+2000 and U+200D.
    static constexpr std::string_view spaces[] = {"\u00a0", "\u3000", "\u2028", "\u2029",
                                                  "\u202f", "\u205f", "\u2060", "\ufeff"};
    while (!text.empty()) {
        std::size_t length = static_cast<unsigned char>(text[0]) <= ' ' ? 1 : 0;
        for (const std::string_view space : spaces)
            if (text.starts_with(space)) length = space.size();
        if (text >= "\u2000" && text.substr(0, 3) <= "\u200d") length = 3;
        if (length == 0) return false;
        text.remove_prefix(length);
    }
    return true;
}
