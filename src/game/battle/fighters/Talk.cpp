#include "game/battle/fighters/Talk.h"

#include "game/data/Data.h"

static constexpr std::size_t longest = 450;  // bytes: a hundred characters, and their size

void Talk::Say(const std::string& content) {
    if (!session.IsClient() || !net.IsOwned() || content.empty()) return;
    if (!app.Get<Data>().inReview) said.Emit(content);
    if (!session.IsHost()) TalkServerRpc(content);
}

void Talk::Relay(std::string content) {
    if (!session.IsHost() && content.size() <= longest) TalkClientRpc(std::move(content));
}

void Talk::Take(std::string content) {
    if (!net.IsOwned()) said.Emit(content);
}
