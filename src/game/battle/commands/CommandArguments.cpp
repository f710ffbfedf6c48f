#include "game/battle/commands/CommandArguments.h"

#include <cmath>
#include <sstream>
#include <stdexcept>

#include "engine/core/Numbers.h"
#include "engine/net/NetSession.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/run/BattleScene.h"

CommandArguments::CommandArguments(const BattlePeers& peers, const std::string& text)
    : peers(peers) {
    std::istringstream all(text);
    for (std::string word; all >> word;) arguments.push_back(word);
}

std::string CommandArguments::ReadWord(const char* what) {
    if (arguments.empty()) throw std::runtime_error(std::string("needs ") + what);
    std::string word = arguments.front();
    arguments.pop_front();
    return word;
}

template <class Number>
static Number Read(const std::string& word, const char* what) {
    const auto number = ReadNumber<Number>(word);
    if (!number || !std::isfinite(static_cast<double>(*number)))
        throw std::runtime_error("\"" + word + "\" is not " + what);
    return *number;
}

float CommandArguments::ReadFloat(const char* what) { return Read<float>(ReadWord(what), what); }
std::int32_t CommandArguments::ReadInteger(const char* what) {
    return Read<std::int32_t>(ReadWord(what), what);
}

void CommandArguments::ExpectEnd() const {
    if (!AtEnd())
        throw std::runtime_error("\"" + arguments.front() + "\" is one argument too many");
}

bool CommandArguments::TryReadOff() {
    const bool isOff = !AtEnd() && arguments.front() == "off";
    if (isOff) arguments.pop_front();
    return isOff;
}

std::string CommandArguments::ReadRest() {
    std::string rest = ReadWord("a text");
    while (!AtEnd()) rest += " " + ReadWord("");
    return rest;
}

static bool IsName(const std::string& word) {
    return word.size() > 1 && (word[0] == 'p' || word[0] == 'e') &&
           word.find_first_not_of("0123456789", 1) == word.npos;
}

FighterName CommandArguments::ReadFighter() {
    if (!AtEnd() && IsName(arguments.front())) return FindFighter(ReadWord(""));
    const auto* fighters =
        peers.clients[0] && !peers.clients[1] ? peers.clients[0]->Find<Fighters>() : nullptr;
    const auto* me = fighters ? fighters->Me() : nullptr;
    if (!me) throw std::runtime_error("needs a fighter: p1, p2, e1, e2, ...");
    return FindFighter(me->slot == SlotType::P1 ? "p1" : "p2");
}

FighterName CommandArguments::ReadPlayer() {
    FighterName name = ReadFighter();
    if (name.text[0] != 'p') throw std::runtime_error(name.text + " is not a player");
    return name;
}

FighterName CommandArguments::FindFighter(const std::string& text) const {
    const BattleScene& scene = GetAnyPeer().Get<BattleScene>();
    const Character* found = nullptr;
    if (text[0] == 'p') {
        found = text == "p1" ? scene.fighters.P1 : text == "p2" ? scene.fighters.P2 : nullptr;
    } else {
        const auto number =
            static_cast<std::size_t>(Read<std::int32_t>(text.substr(1), "an enemy"));
        if (number > 0 && number <= scene.fighters.listEnemy.size())
            found = scene.fighters.listEnemy[number - 1].Get();
    }
    if (!found) throw std::runtime_error("there is no " + text);
    return {text, found->net.Id()};
}

App& CommandArguments::GetAnyPeer() const {
    for (App* peer : {peers.server, peers.clients[0], peers.clients[1]})
        if (peer && peer->Find<BattleScene>()) return *peer;
    throw std::runtime_error("there is no battle");
}

App& CommandArguments::Server() const {
    if (&GetAnyPeer() != peers.server)
        throw std::runtime_error("only the battle's server can run this command");
    return *peers.server;
}

App& CommandArguments::ClientOf(const FighterName& player) const {
    for (App* client : peers.clients) {
        const auto* fighters = client ? client->Find<Fighters>() : nullptr;
        const auto* me = fighters ? fighters->Me() : nullptr;
        if (me && me->net.Id() == player.id) return *client;
    }
    throw std::runtime_error("only the client of " + player.text + " can run this command");
}

App& CommandArguments::AuthorityOf(const FighterName& who) const {
    return who.text[0] == 'p' ? ClientOf(who) : Server();
}

Character& FighterAt(const App& peer, const FighterName& who) {
    if (auto* found = peer.Get<NetSession>().Find<Character>(who.id)) return *found;
    throw std::runtime_error("there is no " + who.text);
}

Character& CommandArguments::GetServerFighter(const FighterName& who) const {
    return FighterAt(Server(), who);
}

::Player& CommandArguments::GetClientPlayer(const FighterName& player) const {
    return *ClientOf(player).Get<Fighters>().Me();
}

std::vector<Character*> CommandArguments::FindOnAllPeers(const FighterName& who) const {
    std::vector<Character*> fighters;
    for (App* peer : {peers.server, peers.clients[0], peers.clients[1]}) {
        if (!peer || !peer->Find<BattleScene>()) continue;
        auto* fighter = peer->Get<NetSession>().Find<Character>(who.id);
        if (fighter && std::ranges::find(fighters, fighter) == fighters.end())
            fighters.push_back(fighter);
    }
    return fighters;
}
