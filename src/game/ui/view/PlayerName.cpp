#include "game/ui/view/PlayerName.h"

#include "engine/core/Unicode.h"
#include "engine/screen/canvas/Markup.h"
#include "game/data/RichText.h"
#include "game/data/UserData.h"

void ShowPlayerName(Label& label, const std::string& name, bool isSparkling) {
    SetTruncatedText(label, IsBlank(name) ? notEnteredText : name, isSparkling);
}

void SetTruncatedText(Label& label, std::string_view playerText, bool isSparkling) {
    std::u32string characters = DecodeUtf8(playerText);
    for (char32_t& character : characters)
        if (character < ' ') character = ' ';
    const auto show = [&](std::size_t count) {
        while (count > 0 && count < characters.size() && ExtendsGrapheme(characters, count))
            --count;
        const char* end = count < characters.size() ? "…" : "";
        const std::string text = EscapeMarkup(EncodeUtf8(characters.substr(0, count)) + end);
        label.text = isSparkling ? SetTextSparkle(text) : text;
        return label.GetTextSize().x <= label.rect.size.x;
    };
    label.wrapsLines = false;
    if (show(characters.size())) return;
    std::size_t fits = 0;
    for (std::size_t tooMany = characters.size(); fits + 1 < tooMany;) {
        const std::size_t middle = (fits + tooMany) / 2;
        (show(middle) ? fits : tooMany) = middle;
    }
    show(fits);
}
