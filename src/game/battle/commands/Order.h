#pragma once
#include <deque>
#include <vector>

#include "engine/net/NetObject.h"
#include "game/battle/commands/Commands.h"

class Player;
class Character;
class BattleScene;

// A fighter as commands call it: p1, p2, or e1, e2, ... in the order in which the room's came.
struct FighterName {
    std::string text;
    NetId id = 0;
};

// A command with what it was given. Whatever does not fit is thrown as the reason.
class CommandArguments {
public:
    CommandArguments(const BattlePeers& peers, const std::string& words);

    // The next word
    std::string ReadWord(const char* what);
    float ReadFloat(const char* what);
    std::int32_t ReadInteger(const char* what);
    FighterName ReadFighter();  // a client need not name its own player
    FighterName ReadPlayer();
    bool TryReadOff();       // whether it is "off"
    std::string ReadRest();  // all words that are left
    bool AtEnd() const { return arguments.empty(); }
    void ExpectEnd() const;  // there must be none

    // Where it is done
    App& Server() const;  // that decides
    App& ClientOf(const FighterName& player) const;
    App& AuthorityOf(const FighterName& who) const;  // where it is: its client, or the server
    Character& GetServerFighter(const FighterName& who) const;  // the fighter there
    ::Player& GetClientPlayer(const FighterName& player) const;
    std::vector<Character*> FindOnAllPeers(const FighterName& who) const;

    App& GetAnyPeer() const;  // the server, where there is one

    const BattlePeers& peers;

private:
    FighterName FindFighter(const std::string& text) const;
    std::deque<std::string> arguments;
};

Character& FighterAt(const App& peer, const FighterName& who);

// What a peer has of the battle, in a line of JSON. Time and the enemies' names are those of the
// other peer.
std::string DumpBattleState(const App& peer, const App& reference);
