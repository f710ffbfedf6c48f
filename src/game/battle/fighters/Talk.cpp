#include "game/battle/fighters/Talk.h"

#include "engine/core/Unicode.h"
#include "engine/net/NetSession.h"
#include "game/battle/fighters/Player.h"
#include "game/data/Data.h"
#include "game/data/SensitiveWords.h"
#include "game/data/Texts.h"

static constexpr double minInterval = 0.5;  // average seconds between two messages

static constexpr std::string_view largeStarts = "<size=200%>", largeEnds = "</size>";

std::string FormatLargeEmoji(const std::string& emoji) {
    return std::string(largeStarts) + emoji + std::string(largeEnds);
}

std::optional<std::string> ParseLargeEmoji(const std::string& content) {
    if (!content.starts_with(largeStarts) || !content.ends_with(largeEnds)) return {};
    const std::size_t marks = largeStarts.size() + largeEnds.size();
    std::string emoji = content.substr(largeStarts.size(), content.size() - marks);
    constexpr char32_t first = 0x1f000;
    const std::u32string characters = DecodeUtf8(emoji);
    if (characters.size() != 1 || characters[0] < first || !IsDisplayable(characters[0])) return {};
    return emoji;
}

void Talk::Say(const std::string& content) {
    if (!session.IsClient() || !net.IsOwnedLocally() || content.empty()) return;
    if (!app.Get<Data>().inReview) said.Emit(content);
    if (!session.IsHost()) TalkServerRpc(content);
}

// Clients already check messages, so only a modified client can send a forbidden one.
void Talk::Relay(std::string content) {
    if (session.IsHost() || object.Find<Player>()->userData->isMuted) return;
    if (!ParseLargeEmoji(content) && !IsAllowed(app.Get<SensitiveWords>(), content, chatLine))
        return;
    if (throttle.TryAcquire(minInterval, app.loop.clock.time)) TalkClientRpc(std::move(content));
}

void Talk::HandleMessage(std::string content) {
    if (!net.IsOwnedLocally()) said.Emit(content);
}
