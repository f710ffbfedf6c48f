#include "game/battle/fighters/Talk.h"

#include "engine/net/NetSession.h"
#include "game/data/Data.h"
#include "game/data/SensitiveWords.h"

static constexpr std::size_t longest = 450;  // bytes: a hundred characters, and their size
static constexpr double between = 0.5;       // seconds from one line to the next, on average

static constexpr std::string_view largeStarts = "<size=200%>", largeEnds = "</size>";

std::string SayLarge(const std::string& emoji) {
    return std::string(largeStarts) + emoji + std::string(largeEnds);
}

std::optional<std::string> LargeEmoji(const std::string& content) {
    if (!content.starts_with(largeStarts) || !content.ends_with(largeEnds)) return {};
    const std::size_t marks = largeStarts.size() + largeEnds.size();
    return content.substr(largeStarts.size(), content.size() - marks);
}

void Talk::Say(const std::string& content) {
    if (!session.IsClient() || !net.IsOwned() || content.empty()) return;
    if (!app.Get<Data>().inReview) said.Emit(content);
    if (!session.IsHost()) TalkServerRpc(content);
}

// Clients look for such words before they send any.
void Talk::Relay(std::string content) {
    if (session.IsHost() || content.size() > longest) return;
    if (app.Get<SensitiveWords>().StringCheck(content)) return;
    if (pace.Allows(between, app.loop.clock.time)) TalkClientRpc(std::move(content));
}

void Talk::Take(std::string content) {
    if (!net.IsOwned()) said.Emit(content);
}
