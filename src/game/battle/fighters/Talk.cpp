#include "game/battle/fighters/Talk.h"

#include "engine/core/Unicode.h"
#include "engine/net/NetSession.h"
#include "game/battle/fighters/Player.h"
#include "game/data/Data.h"
#include "game/data/SensitiveWords.h"
#include "game/data/StructUser.h"
#include "game/data/Texts.h"

// Minimum seconds between messages on average; short bursts are allowed.
static constexpr double minInterval = 0.5;

static constexpr std::string_view largePrefix = "<size=200%>", largeSuffix = "</size>";

std::string FormatLargeEmoji(const std::string& emoji) {
    return std::string(largePrefix) + emoji + std::string(largeSuffix);
}

std::optional<std::string> ParseLargeEmoji(const std::string& content) {
    if (!content.starts_with(largePrefix) || !content.ends_with(largeSuffix)) return {};
    const std::size_t markupLength = largePrefix.size() + largeSuffix.size();
    std::string emoji = content.substr(largePrefix.size(), content.size() - markupLength);
    constexpr char32_t firstEmoji = 0x1f000;
    const std::u32string characters = DecodeUtf8(emoji);
    if (characters.size() != 1 || characters[0] < firstEmoji ||
        !IsDisplayableCharacter(characters[0]))
        return {};
    return emoji;
}

void Talk::SendChatMessage(const std::string& content) {
    if (!session.IsClient() || !net.IsOwnedLocally() || content.empty()) return;
    if (!app.Get<Data>().inReview) messageReceived.Emit(content);
    if (!session.IsHost()) TalkServerRpc(content);
}

// Sends a player's chat message to the clients if it is allowed.
void Talk::RelayChatMessage(std::string content) {
    if (session.IsHost() || object.Find<Player>()->userData->isMuted) return;
    if (!ParseLargeEmoji(content) &&
        !IsAllowedText(app.Get<SensitiveWords>(), content, chatMessageRule))
        return;
    if (chatMessageThrottle.TryAcquire(minInterval, app.loop.clock.time))
        TalkClientRpc(std::move(content));
}

void Talk::HandleMessage(std::string content) {
    if (!net.IsOwnedLocally()) messageReceived.Emit(content);
}
